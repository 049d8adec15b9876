/*
 * Draws a list of questions that unfold their answers one by one. FaqBlock reads the entries and
 * the theme once for the whole block, and each row keeps for itself whether it is open. Opening
 * one therefore doesn't close another, and nothing is stored outside the page.
 */
import { useState } from 'preact/hooks';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { textOrEmpty } from '../../values/json.ts';
import { type CardTheme, themeOnSurface } from '../model/card-theme.ts';
import { BlockFrame, type CardBlockProps } from './block-parts.tsx';
import css from './blocks.module.css';

/** Questions that visitors ask, with their answers. */
export function FaqBlock({ card, block }: CardBlockProps) {
  const items = block.configList('items');
  // Without entries the title isn't shown either, so no empty frame is left.
  if (items.length === 0) return null;
  const theme = themeOnSurface(card.theme);
  const title = block.configText('title');
  // An entry may use short or long keys. The short one wins, but an empty or unusable text there
  // falls back to the long one: `q: ''` with `question: 'When?'` shows "When?".
  return (
    <BlockFrame theme={theme}>
      {title && <h3 style={theme.textStyle(16, { weight: 800 })}>{title}</h3>}
      {items.map(({ q, question, a, answer }, index) => (
        <CardQuestionRow
          key={index}
          theme={theme}
          question={textOrEmpty(q) || textOrEmpty(question)}
          answer={textOrEmpty(a) || textOrEmpty(answer)}
        />
      ))}
    </BlockFrame>
  );
}

interface CardQuestionRowProps {
  readonly theme: CardTheme;
  readonly question: string;
  readonly answer: string;
}

function CardQuestionRow({ theme, question, answer }: CardQuestionRowProps) {
  const [isOpen, setOpen] = useState(false);
  const faded = theme.fadedColour;
  // The answer is inside the button, so a tap on it folds the row again. It is on the page only
  // while the row is open.
  return (
    <button type="button" class={css.question} aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
      <span class={css.questionRow}>
        <span class={css.rest} style={theme.textStyle(15, { weight: 700, lineHeight: 1.4 })}>
          {question}
        </span>
        <PathIcon commands={isOpen ? icons.chevronUp : icons.chevronDown} colour={faded} />
      </span>
      {isOpen && <span style={theme.textStyle(14, { colour: faded })}>{answer}</span>}
    </button>
  );
}
