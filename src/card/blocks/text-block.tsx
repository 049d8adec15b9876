/*
 * Turns a formatted text from JSON into elements. TextBlock takes the nodes in its range, TextNode
 * picks an element by the type of each, and Runs draws the pieces of text with their marks, for
 * paragraphs as well as for list entries. The shape of the JSON is checked at each level rather
 * than once at the start, which is why several properties are typed as unknown.
 */
import type { CSSProperties } from 'preact';
import { useAppScope } from '../../app-scope.ts';
import { InlineLink } from '../../ui/inputs/inline-link.tsx';
import { parseHexColor, seeThrough } from '../../ui/look/colours.ts';
import { asJsonMap, asJsonMapList, type JsonObject, textOrEmpty } from '../../values/json.ts';
import { type CardTheme, themeOnSurface } from '../model/card-theme.ts';
import { sizeOr } from '../model/read-card.ts';
import { BlockFrame, type CardBlockProps, itemsInRange } from './block-parts.tsx';
import { openCardAddress } from './card-taps.ts';
import css from './text-block.module.css';

/** A text that its owner has formatted. A page may show a part of it. */
export function TextBlock({ card, block, from, to }: CardBlockProps) {
  // Only an explicit false removes the box. Without one the text stands on the card itself and
  // takes the card's own theme.
  const isBoxed = block.config.text_box !== false;
  const theme = isBoxed ? themeOnSurface(card.theme) : card.theme;
  const { title, doc } = asJsonMap(block.json.text);
  // The base for the other sizes: at 15 the title is 17 and a heading inside the text 18.
  const size = sizeOr(15, block.config.font_size);
  const align = block.configText('align');
  // Only 'center' and 'right' are passed on as alignment. The title is drawn where from is missing
  // or 0, so that later parts of a split text don't repeat it.
  const content = (
    <div class={css.text} style={{ textAlign: align === 'center' || align === 'right' ? align : undefined }}>
      {!from && textOrEmpty(title) && (
        <h3 class={css.title} style={theme.textStyle(size + 2, { weight: 800, lineHeight: 1.4 })}>
          {textOrEmpty(title)}
        </h3>
      )}
      {itemsInRange({ from, to }, asJsonMapList(doc)).map((node, index) => (
        <TextNode key={index} node={node} size={size} theme={theme} />
      ))}
    </div>
  );
  return isBoxed ? <BlockFrame theme={theme}>{content}</BlockFrame> : content;
}

interface TextNodeProps {
  readonly node: JsonObject;
  readonly size: number;
  readonly theme: CardTheme;
}

function TextNode({ node, size, theme }: TextNodeProps) {
  const style = theme.textStyle(size);
  // This only describes the runs. A rule or a list doesn't place it, so nothing is rendered for it
  // there.
  const runs = <Runs runs={node.runs} />;
  switch (node.type) {
    case 'hr':
      return <hr class={css.rule} style={{ background: seeThrough(theme.textColour, 0.2) }} />;
    case 'h':
      return <h3 style={theme.textStyle(size + 3, { weight: 800 })}>{runs}</h3>;
    case 'quote':
      return (
        <blockquote class={css.quote} style={{ ...style, borderColor: seeThrough(theme.textColour, 0.3) }}>
          {runs}
        </blockquote>
      );
    case 'ul':
    case 'ol':
      // Lists keep their texts in items, where each entry is a list of runs.
      return <Entries items={node.items} isNumbered={node.type === 'ol'} style={style} />;
    // An unknown type is still shown, as a paragraph, so its text isn't lost.
    default:
      return <p style={style}>{runs}</p>;
  }
}

interface EntriesProps {
  readonly items: unknown;
  readonly isNumbered: boolean;
  readonly style: CSSProperties;
}

/**
 * Both kinds use the same element, and the marker is written as text: the third entry gets '3.' or
 * a bullet. Anything but an array gives a list without entries.
 */
function Entries({ items, isNumbered, style }: EntriesProps) {
  return (
    <ul class={css.entries} style={style}>
      {(Array.isArray(items) ? items : []).map((runs, index) => (
        <li key={index} class={css.entry}>
          <span class={css.marker}>{isNumbered ? `${index + 1}.` : '•'}</span>
          <span class={css.entryText}>
            <Runs runs={runs} />
          </span>
        </li>
      ))}
    </ul>
  );
}

function Runs({ runs }: { runs: unknown }) {
  const app = useAppScope();
  return (
    <>
      {asJsonMapList(runs).map((run, index) => {
        const marks = asJsonMap(run.marks);
        const href = textOrEmpty(marks.href);
        // A run with an address is drawn as a link, and the look has to know it for the underline.
        const style = lookOf(marks, href !== '');
        const text = textOrEmpty(run.text);
        if (!href) {
          return (
            <span key={index} style={style}>
              {text}
            </span>
          );
        }
        return (
          <InlineLink key={index} class={css.link} style={style} onOpen={() => openCardAddress(app, href)}>
            {text}
          </InlineLink>
        );
      })}
    </>
  );
}

/**
 * Marks count only when they are exactly true, so a 1 or a 'true' has no effect. A link is
 * underlined even without u; together with s it gets 'underline line-through'. With neither line
 * the property stays unset.
 */
function lookOf({ b, i, u, s, color }: JsonObject, isLink: boolean): CSSProperties {
  const lines = [(u === true || isLink) && 'underline', s === true && 'line-through'].filter(Boolean);
  return {
    fontWeight: b === true ? 800 : undefined,
    fontStyle: i === true ? 'italic' : undefined,
    color: parseHexColor(textOrEmpty(color)),
    textDecorationLine: lines.join(' ') || undefined,
  };
}
