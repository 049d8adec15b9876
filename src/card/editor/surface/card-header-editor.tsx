/*
 * Draws the head of the card as a set of framed buttons, each leading to the place where its
 * content is edited. Avatar and name go to the profile, the texts share one button for one form,
 * and each social link opens its own block. The component changes nothing itself: the parent
 * passes the card and the social blocks, and every tap goes back through a callback. Colours
 * follow the card's theme, so frames and texts stay readable on dark and light cards.
 */
import type { ComponentChildren } from 'preact';
import { Pressable } from '../../../ui/inputs/buttons.tsx';
import { DashedBorderPainter } from '../../../ui/look/dashed-border.tsx';
import { icons, PathIcon } from '../../../ui/look/icons.tsx';
import { interTextStyle } from '../../../ui/look/text-styles.ts';
import { CardAvatar } from '../../blocks/card-header-parts.tsx';
import { CardLinkTile, linkLabel } from '../../blocks/link-tile.tsx';
import type { CardView } from '../../model/card-view.ts';
import { cardThemeIsDark } from '../../model/read-card.ts';
import type { EditorCardBlock } from '../editor-data.ts';
import css from './card-header-editor.module.css';
import { cardMutedTextColor } from './editor-block-row.tsx';

interface CardHeaderEditorProps {
  readonly card: CardView;
  /**
   * Passed separately from `card`, because the row also shows links that are switched off and
   * needs their block ids for the tap.
   */
  readonly socialBlocks: readonly EditorCardBlock[];
  readonly onHeaderText: () => void;
  readonly onSocial: (blockId: number) => void;
  readonly onAddSocial: () => void;
  readonly onProfile: () => void;
}

/** The head of the card, made of what can be edited there. */
export function CardHeaderEditor(props: CardHeaderEditorProps) {
  const { card, onHeaderText, onProfile } = props;
  // Worked out once here and handed down, so frames, tags and the add button agree on the same
  // ground.
  const isDark = cardThemeIsDark(card);
  return (
    <header class={css.header}>
      <Region
        isDark={isDark}
        outset={4}
        cornerRadius="pill"
        label="更换头像"
        testId="edit-avatar"
        onTap={onProfile}
      >
        <CardAvatar card={card} size={86} isFramed />
        <span class={css.badge}>
          <PathIcon commands={icons.edit} size={14} />
        </span>
      </Region>
      <Region
        isDark={isDark}
        outset={4}
        cornerRadius={8}
        label={`修改名字：${card.displayName}`}
        testId="edit-name"
        onTap={onProfile}
      >
        <span
          class={css.text}
          style={interTextStyle(22, { weight: 900, lineHeight: 1.35, colour: card.theme.textColour })}
          data-testid="card-name"
        >
          {card.displayName}
        </span>
      </Region>
      <Region
        class={`${css.texts} ${card.isHeaderLeftAligned ? css.left : ''}`}
        isDark={isDark}
        outset={2}
        cornerRadius={12}
        testId="edit-header"
        onTap={onHeaderText}
      >
        <span class="for-readers">编辑身份、简介和标签：</span>
        <HeaderTexts card={card} isDark={isDark} />
      </Region>
      <Socials {...props} isDark={isDark} />
    </header>
  );
}

interface RegionProps {
  readonly isDark: boolean;
  /**
   * How far the dashed frame stands off the content. It goes to the painter and not to the button.
   */
  readonly outset: number;
  readonly cornerRadius: number | 'pill';
  /**
   * May be left out when the content names the button, as the text region does with its hidden
   * line for screen readers.
   */
  readonly label?: string;
  readonly testId: string;
  readonly onTap: () => void;
  readonly class?: string;
  readonly children: ComponentChildren;
}

/** A part of the header in a dashed frame; a tap opens its form. */
function Region({ isDark, outset, cornerRadius, children, ...press }: RegionProps) {
  // `press` carries the label, test id, tap handler and class. `class` is given again after the
  // spread, so the region's own class is added to the caller's and not replaced by it; without one
  // from the caller, an empty string stands in.
  return (
    <Pressable {...press} class={`${css.region} ${press.class ?? ''}`}>
      {children}
      <DashedBorderPainter
        colour={cardMutedTextColor(isDark)}
        strokeWidth={1.5}
        isDashed
        outset={outset}
        cornerRadius={cornerRadius}
      />
    </Pressable>
  );
}

function HeaderTexts({ card, isDark }: { card: CardView; isDark: boolean }) {
  const { headline, headerBio: bio, headerTags: tags, theme } = card;
  const { textColour, fadedColour } = theme;
  // With headline, bio and tags all empty the region would have nothing to tap, so a faded prompt
  // takes their place. One filled field is enough to drop the prompt, and the empty ones are then
  // left out.
  if (!headline && !bio && tags.length === 0) {
    return <span style={interTextStyle(13, { colour: fadedColour })}>点这里写一句话身份和简介</span>;
  }
  // Tags lie on a translucent white ground, so on a light card they take a fixed dark ink and on a
  // dark card the theme's own text colour.
  const tagStyle = interTextStyle(12, { weight: 700, colour: isDark ? textColour : '#24212A' });
  // A dark card gives `rgb(255 255 255 / 14%)`, a light one `rgb(255 255 255 / 70%)`: the same
  // white, but faint enough on dark for light text to stand out.
  const tagGround = `rgb(255 255 255 / ${isDark ? 14 : 70}%)`;
  return (
    <>
      {headline && (
        <span
          class={css.text}
          style={interTextStyle(14, { weight: 800, lineHeight: 1.5, colour: textColour })}
          data-testid="edit-headline"
        >
          {headline}
        </span>
      )}
      {bio && (
        <span class={css.text} style={interTextStyle(13, { lineHeight: 1.7, colour: fadedColour })}>
          {bio}
        </span>
      )}
      {tags.length > 0 && (
        <span class={css.tags}>
          {tags.map((tag, index) => (
            <span key={index} class={css.tag} style={{ ...tagStyle, background: tagGround }}>
              {tag}
            </span>
          ))}
        </span>
      )}
    </>
  );
}

function Socials(props: CardHeaderEditorProps & { isDark: boolean }) {
  // The row is a plain `div` and not a `Region`, because it holds several buttons and a button
  // can't contain others. It therefore draws its dashed frame itself, after its content.
  const { card, socialBlocks, onSocial, onAddSocial, isDark } = props;
  return (
    <div class={css.socials} data-testid="edit-socials">
      {socialBlocks.map((block) => {
        // The tile and its label work on the block as visitors' drawing code takes it, while the
        // id and the enabled flag come from the editor's block. A disabled link keeps its place
        // with an extra class and can still be tapped, so it can be switched on again from its
        // form.
        const link = block.toRenderBlock();
        return (
          <Pressable
            key={block.id}
            class={`${css.social} ${block.isEnabled ? '' : css.hidden}`}
            label={`编辑${linkLabel(link) || '链接'}`}
            testId={`edit-social-${block.id}`}
            onTap={() => onSocial(block.id)}
          >
            <CardLinkTile link={link} size={36} />
          </Pressable>
        );
      })}
      <Pressable class={css.social!} label="添加平台图标" testId="edit-social-add" onTap={onAddSocial}>
        <span class={css.add} style={{ color: card.theme.fadedColour }}>
          <PathIcon commands={icons.add} size={16} />
          <DashedBorderPainter
            colour={isDark ? 'rgb(255 255 255 / 40%)' : 'rgb(36 33 42 / 25%)'}
            strokeWidth={2}
            isDashed
            outset={0}
            cornerRadius="pill"
          />
        </span>
      </Pressable>
      <DashedBorderPainter
        colour={cardMutedTextColor(isDark)}
        strokeWidth={1.5}
        isDashed
        outset={4}
        cornerRadius={22}
      />
    </div>
  );
}
