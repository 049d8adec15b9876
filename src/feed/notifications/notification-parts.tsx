/*
 * Draws the pieces of a notification row: the frame, the text with its time, and what stands
 * before and after them. The frame takes the other pieces as children and knows nothing of their
 * content. Names and profile paths come from the same helpers that word the row, so an avatar and
 * the text beside it agree. Nothing here navigates by itself; taps go out through onTap or
 * openLink.
 */
import type { ComponentChildren } from 'preact';
import { firstCharacters } from '../../ui/inputs/characters.ts';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import appIcon from '../../ui/look/tavlo-app.svg';
import { MediaImageView } from '../../ui/pictures/images.tsx';
import { type JsonObject, textOrEmpty } from '../../values/json.ts';
import { actorDisplayName, type NotificationSpan, pathOfActor } from './notification-content.ts';
import { type DeedKind, ofKind } from './notification-kinds.ts';
import css from './notification-parts.module.css';

interface NotificationRowProps {
  readonly unread: boolean;
  readonly leading: ComponentChildren;
  readonly trailing?: ComponentChildren;
  readonly children: ComponentChildren;
  /** Called for a tap anywhere on the row. For keyboard users a button in the row does the same. */
  readonly onTap?: () => void;
}

/** The frame of one entry. */
export function NotificationRow(props: NotificationRowProps) {
  // The button that covers the row is a sibling of the avatars and the ending, not their parent,
  // so a click on one of them does not bubble into onTap. It is kept out of the tab order and
  // hidden from screen readers, which hear 未读 as a text instead.
  const { unread, leading, trailing, children, onTap } = props;
  return (
    <article class={`${css.row} ${unread ? css.unread : ''}`} data-testid="notification-row">
      {onTap && <button type="button" class={css.cover} tabIndex={-1} aria-hidden="true" onClick={onTap} />}
      {unread && <span class="for-readers">未读</span>}
      {leading}
      <div class={css.body}>{children}</div>
      {trailing}
    </article>
  );
}

/**
 * Plain spans become bare text nodes and only bold ones get an element. An empty time leaves out
 * its whole line.
 */
export function NotificationText({ spans, time }: { spans: readonly NotificationSpan[]; time: string }) {
  return (
    <>
      <p class={css.text}>
        {spans.map(({ text, bold }, index) => (bold ? <b key={index}>{text}</b> : text))}
      </p>
      {time && <p class={css.time}>{time}</p>}
    </>
  );
}

/** Stands in place of avatars before messages of the service itself. */
export function AppIconTile() {
  // The empty alt marks the picture as decoration, so screen readers pass over it.
  return (
    <span class={css.appIcon}>
      <img src={appIcon} alt="" width="26" height="26" />
    </span>
  );
}

/**
 * The type asks for a badge for each DeedKind, so a new deed does not compile until it has one
 * here.
 */
const badges: Readonly<Record<DeedKind, { colour: string; icon: readonly string[]; filled: boolean }>> = {
  like: { colour: 'var(--liked)', icon: icons.heart, filled: true },
  favorite: { colour: '#f2b728', icon: icons.star, filled: true },
  follow: { colour: 'var(--ink)', icon: ['c:12,8,4', 'p:M4 21c1-4 4.5-6 8-6s7 2 8 6'], filled: false },
  queue_share: {
    colour: 'var(--ink)',
    icon: ['r:4,5,7,7,1.5', 'r:13,5,7,7,1.5', 'r:4,14,7,6,1.5', 'r:13,14,7,6,1.5'],
    filled: false,
  },
};

interface ActorsProps {
  readonly actors: readonly JsonObject[];
  readonly kind: string;
  readonly openLink: (path: string) => void;
}

/** The first two users who did it, with an icon for what they did. */
export function NotificationActorAvatars({ actors, kind, openLink }: ActorsProps) {
  // An unknown kind gets the badge of a like, which matches the wording that contentOf falls back
  // to.
  const { colour, icon, filled } = ofKind(badges, kind) ?? badges.like;
  // Two avatars at most, just as the text names at most two people. The pair class is set only
  // when there really are two.
  const shown = actors.slice(0, 2);
  return (
    <div class={`${css.avatars} ${shown.length > 1 ? css.pair : ''}`}>
      {shown.map((actor, index) => (
        <ActorAvatar key={index} actor={actor} openLink={openLink} />
      ))}
      <span class={css.badge} style={{ background: colour }}>
        <PathIcon commands={icon} size={10} strokeWidth={2.6} filled={filled} />
      </span>
    </div>
  );
}

type ActorAvatarProps = Pick<ActorsProps, 'openLink'> & { readonly actor: JsonObject };

function ActorAvatar({ actor, openLink }: ActorAvatarProps) {
  const name = actorDisplayName(actor);
  const path = pathOfActor(actor);
  // Stands in for the picture with the first character of the name. There is always one, because
  // actorDisplayName ends in 用户 when the event has no name.
  const face = <span class={css.face}>{firstCharacters(name, 1)}</span>;
  const picture = <MediaImageView link={textOrEmpty(actor.actor_avatar)} placeholder={face} />;
  // Without a numeric actor id there is no profile to open, so the avatar is no button.
  if (path === undefined) return <span class={css.avatar}>{picture}</span>;
  return (
    <button type="button" class={css.avatar} aria-label={`${name}的主页`} onClick={() => openLink(path)}>
      {picture}
    </button>
  );
}

interface ActionPillProps {
  readonly label: string;
  readonly onTap?: () => void;
  /** The action has been taken already. */
  readonly done?: boolean;
}

/**
 * The two options are independent: done only changes the look, and it is the missing onTap that
 * turns the button into plain text. A caller that wants a finished action to be inert has to leave
 * out onTap too.
 */
export function NotificationActionPill({ label, onTap, done }: ActionPillProps) {
  const look = `${css.pill} ${done ? css.done : ''}`;
  if (!onTap) return <span class={look}>{label}</span>;
  return (
    <button type="button" class={`${look} ${css.own}`} onClick={() => onTap()}>
      {label}
    </button>
  );
}

interface WorkProps {
  readonly imageId: string;
  /**
   * An empty string when the event came without a thumb_url.
   */
  readonly thumbUrl: string;
  readonly path: string;
  readonly openLink: (path: string) => void;
}

/** The work that the event is about. */
export function NotificationWork({ imageId, thumbUrl, path, openLink }: WorkProps) {
  return (
    <button
      type="button"
      class={`${css.work} ${css.own}`}
      aria-label="查看作品"
      data-testid={`notification-work-${imageId}`}
      onClick={() => openLink(path)}
    >
      <MediaImageView link={thumbUrl} />
    </button>
  );
}
