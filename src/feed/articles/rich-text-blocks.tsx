/*
 * Turns the JSON blocks of an article into elements. `RichTextBlocks` gives each block to
 * `RichBlock`, which picks the element by `type` and leaves the text within to `renderRichSpans`.
 * A quote holds blocks itself and goes back through `RichTextBlocks`, so quotes can be nested.
 */
import type { ComponentChildren } from 'preact';
import { asJsonMapList, type JsonObject, jsonIntOr, textOrEmpty } from '../../values/json.ts';
import { ArticlePicture } from './article-picture.tsx';
import css from './rich-text-blocks.module.css';
import { renderRichSpans } from './rich-text-spans.tsx';

/** An article's blocks, one under the other. What can't be read takes no space and leaves the others alone. */
export function RichTextBlocks({ blocks }: { blocks: readonly JsonObject[] }) {
  return (
    <div class={css.blocks}>
      {blocks.map((block, index) => (
        <RichBlock key={index} block={block} />
      ))}
    </div>
  );
}

function RichBlock({ block }: { block: JsonObject }): ComponentChildren {
  switch (block.type) {
    case 'h':
      return <Heading block={block} />;
    case 'p':
      return <p class={css.paragraph}>{renderRichSpans(block.spans)}</p>;
    case 'list':
      return <List block={block} />;
    case 'quote':
      return (
        <blockquote class={css.quote}>
          <RichTextBlocks blocks={asJsonMapList(block.blocks)} />
        </blockquote>
      );
    case 'code':
      return (
        // biome-ignore lint/a11y/noNoninteractiveTabindex: so that keys can scroll it.
        <pre class={css.code} tabIndex={0}>
          {textOrEmpty(block.text)}
        </pre>
      );
    case 'hr':
      return <hr class={css.rule} />;
    case 'img': {
      // An `alt` that is no text counts as missing, so the picture gets no label instead of an
      // empty one.
      const label = typeof block.alt === 'string' ? block.alt : undefined;
      return <ArticlePicture link={textOrEmpty(block.src)} label={label} />;
    }
    default:
      // An unknown or missing type renders nothing, and the blocks around it stay as they are.
      return null;
  }
}

function Heading({ block }: { block: JsonObject }) {
  const text = renderRichSpans(block.spans);
  // A level that is missing or no number counts as 2, and 3.9 counts as 3. Numbers other than 2
  // and 3, such as 1, become the small `h4`, so no block can make a second `h1`.
  switch (jsonIntOr(block.level, 2)) {
    case 2:
      return <h2 class={css.chapter}>{text}</h2>;
    case 3:
      return <h3 class={css.section}>{text}</h3>;
    default:
      return <h4 class={css.heading}>{text}</h4>;
  }
}

function List({ block }: { block: JsonObject }) {
  // Items that are no array give an empty list instead of an error.
  const items: readonly unknown[] = Array.isArray(block.items) ? block.items : [];
  // Only a real `true` makes a numbered list; the text 'true' gives bullets.
  const isOrdered = block.ordered === true;
  // The numbers are written out as text, so `start` is added here: with 3, three items read 3., 4.
  // and 5. An item whose spans can't be read still keeps its number.
  const start = jsonIntOr(block.start, 1);
  const Kind = isOrdered ? 'ol' : 'ul';
  return (
    <Kind class={css.list}>
      {items.map((spans, index) => (
        <li key={index} class={css.item}>
          <span class={css.marker}>{isOrdered ? `${start + index}.` : '•'}</span>
          <span>{renderRichSpans(spans)}</span>
        </li>
      ))}
    </Kind>
  );
}
