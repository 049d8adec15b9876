/*
 * Draws a link to a film or to music as a framed row: a disc with a sign, a title and, if the
 * provider has a label, a line that names it.
 */
import { type IconCommands, icons, PathIcon } from '../../ui/look/icons.tsx';
import { themeOnSurface } from '../model/card-theme.ts';
import { BlockFrame, type CardBlockProps, LeadsTo } from './block-parts.tsx';
import css from './blocks.module.css';

const note: IconCommands = ['p:M9 18V5l11-2v13', 'c:6.5,18,2.5', 'c:17.5,16,2.5'];

/** A film or a piece of music elsewhere. */
export function MediaLinkBlock({ card, block }: CardBlockProps) {
  // An empty watch_url counts as missing, so url is tried next.
  const address = block.configText('watch_url') || block.configText('url');
  // An embed_url alone is enough to show the block, although LeadsTo then gets an empty address.
  if (!address && !block.configText('embed_url')) return null;
  const theme = themeOnSurface(card.theme);
  const isMusic = block.type === 'music';
  const provider = block.configText('provider_label');
  // Without a title the provider and the kind make one. When the provider is empty too, trim
  // removes the space before the kind.
  return (
    <LeadsTo address={address}>
      <BlockFrame theme={theme}>
        <span class={css.mediaRow}>
          <span class={css.disc} style={{ background: theme.textColour }}>
            <PathIcon commands={isMusic ? note : icons.play} filled={!isMusic} />
          </span>
          <span class={css.rest}>
            <span class={css.twoLines} style={theme.textStyle(15, { weight: 700, lineHeight: 1.4 })}>
              {block.configText('title') || `${provider} ${isMusic ? '音乐' : '视频'}`.trim()}
            </span>
            {provider && (
              <span
                class={css.own}
                style={theme.textStyle(12, { lineHeight: 1.4, colour: theme.fadedColour })}
              >
                在{provider}打开
              </span>
            )}
          </span>
        </span>
      </BlockFrame>
    </LeadsTo>
  );
}
