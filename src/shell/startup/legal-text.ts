export type LegalBlockKind = 'title' | 'heading' | 'subheading' | 'paragraph' | 'row';

export interface LegalBlock {
  readonly kind: LegalBlockKind;
  readonly text: string;
  /** The value of a table row; empty for other blocks. */
  readonly detail: string;
}

const headings = [
  ['### ', 'subheading'],
  ['## ', 'heading'],
  ['# ', 'title'],
] as const;

/** Reads the built-in agreements: headings, paragraphs and tables, line by line. */
export function parseLegalText(text: string): LegalBlock[] {
  const blocks: LegalBlock[] = [];
  let isInTable = false;
  const add = (kind: LegalBlockKind, content: string, detail = '') =>
    blocks.push({ kind, text: content, detail });
  for (const line of text.split('\n').map((raw) => raw.trimEnd())) {
    if (!line.startsWith('|')) isInTable = false;
    if (line.trim() === '') continue;
    const heading = headings.find(([mark]) => line.startsWith(mark));
    if (heading) add(heading[1], line.slice(heading[0].length).trim());
    else if (!line.startsWith('|')) add('paragraph', line.trim());
    else {
      const pieces = line.split('|').map((cell) => cell.trim());
      const cells = pieces.length >= 3 ? pieces.slice(1, -1) : pieces;
      if (cells.every((cell) => /^:?-{3,}:?$/.test(cell))) continue;
      // The first line of each table names its columns.
      if (isInTable) add('row', cells[0] ?? '', cells.slice(1).join('　'));
      else add('subheading', cells.join('　'));
      isInTable = true;
    }
  }
  return blocks;
}

export interface TextRun {
  readonly text: string;
  readonly isBold: boolean;
}

/** "**" switches bold type on and off; an unmatched one makes the rest bold. */
export const splitBoldRuns = (text: string): TextRun[] =>
  text
    .split('**')
    .map((run, index) => ({ text: run, isBold: index % 2 === 1 }))
    .filter((run) => run.text !== '');
