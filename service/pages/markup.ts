import { escapeMarkup } from '../core/escape-markup.ts';

/** HTML that is safe to put into a page as it stands. */
export class Markup {
  readonly text: string;
  constructor(text: string) {
    this.text = text;
  }
}

type Part = Markup | string | number | false | null | undefined | readonly Part[];

function textOfPart(part: Part): string {
  if (part instanceof Markup) return part.text;
  if (Array.isArray(part)) return part.map(textOfPart).join('');
  return part === false || part === null || part === undefined ? '' : escapeMarkup(String(part));
}

/** Escapes the texts that are put in, but no markup. `false`, `null` and `undefined` add nothing. */
export const html = (pieces: TemplateStringsArray, ...parts: Part[]): Markup =>
  new Markup(pieces.reduce((all, piece, index) => all + textOfPart(parts[index - 1]) + piece));
