/*
 * Shows a labelled text with one button, which either asks for the hidden text or copies the one
 * shown. A locked block starts with "显示"; that tap loads all hidden contacts of the card, and the
 * block then shows its contact with "复制", or disappears if the service keeps it back. A block that
 * isn't locked shows the text from its settings from the start.
 */
import { useAppScope } from '../../app-scope.ts';
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { interTextStyle } from '../../ui/look/text-styles.ts';
import { textOrEmpty } from '../../values/json.ts';
import { themeOnSurface } from '../model/card-theme.ts';
import { BlockFrame, type CardBlockProps } from './block-parts.tsx';
import css from './blocks.module.css';
import { askForContact, copyFromCard, countCardTap } from './card-taps.ts';

/** A text for visitors to copy, such as the number of a group. It may be hidden until they tap "显示". */
export function CopyTextBlock({ card, block }: CardBlockProps) {
  const app = useAppScope();
  // Stays below the hook, which has to run in every render, also when nothing is drawn.
  if (card.isWithheld(block)) return null;
  const theme = themeOnSurface(card.theme);
  const contact = block.isLocked ? card.unlockedContactFor(block) : undefined;
  const isWaiting = block.isLocked && !contact;
  // While a locked block waits, this holds the text from its settings, but the row shows "显示联系方式"
  // in its place and the button doesn't copy.
  const value = contact ? textOrEmpty(contact.copy) : block.configText('text');
  const buttonStyle = interTextStyle(14, { weight: 800, colour: theme.textColour });
  // Counts the tap as well, as askForContact does for the other button, so revealing and then
  // copying makes two counted taps.
  const copy = () => {
    countCardTap(app, card, block);
    copyFromCard(app, value);
  };
  // An empty value leaves out the copy button, while the label stays.
  return (
    <BlockFrame theme={theme}>
      <div class={css.copyRow}>
        <div class={css.rest}>
          <p style={theme.textStyle(13, { lineHeight: 1.4, colour: theme.fadedColour })}>
            {block.configText('label') || '复制文本'}
          </p>
          <p
            class={isWaiting ? undefined : css.toCopy}
            style={theme.textStyle(16, { weight: 800, lineHeight: 1.4 })}
            data-testid={`card-copy-text-${block.id}`}
          >
            {isWaiting ? '显示联系方式' : value}
          </p>
        </div>
        {isWaiting ? (
          <Pressable
            class={css.textButton!}
            style={buttonStyle}
            testId={`card-reveal-${block.id}`}
            onTap={() => askForContact(app, card, block)}
          >
            显示
          </Pressable>
        ) : (
          value && (
            <Pressable
              class={css.textButton!}
              style={buttonStyle}
              testId={`card-copy-${block.id}`}
              onTap={copy}
            >
              复制
            </Pressable>
          )
        )}
      </div>
    </BlockFrame>
  );
}
