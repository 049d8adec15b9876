import { type ReadonlySignal, signal } from '@preact/signals';
import type { ComponentChildren } from 'preact';
import { useEffect, useLayoutEffect, useState } from 'preact/hooks';
import { onNetworkBack } from '../../platform/phone-events.ts';
import { firstCharacters } from '../inputs/characters.ts';
import { icons, PathIcon } from '../look/icons.tsx';
import css from './images.module.css';

/** Where the app's pictures come from; handed in once at start. */
export interface PictureSource {
  /** An address to show at once, while the picture is in memory. */
  addressInMemory(url: URL): string | undefined;
  load(url: URL, priority?: boolean): unknown;
  retain(url: URL): void;
  release(url: URL): void;
  /** Forgets a picture that cannot be drawn. */
  drop(url: URL, address: string): void;
  /** `undefined` when a link from the service's data is not allowed. */
  resolveLink(link: string): URL | undefined;
  /** Guests, and users with low data mode, get smaller pictures. */
  readonly isGuest: ReadonlySignal<boolean>;
  readonly lowDataMode: ReadonlySignal<boolean>;
}

let source: PictureSource | undefined;

export function connectImages(pictures: PictureSource): void {
  source = pictures;
}

/** How often the picture at each address was replaced by another one. */
const replacements = signal<ReadonlyMap<string, number>>(new Map());

/** Call it when another picture has the same address now: views that show the old one load it again. */
export function showReplaced(link: string): void {
  const url = source?.resolveLink(link);
  const address = url && source?.addressInMemory(url);
  if (!url) return;
  if (address) source?.drop(url, address);
  replacements.value = new Map(replacements.peek()).set(
    url.href,
    (replacements.peek().get(url.href) ?? 0) + 1,
  );
}

export const isGuestBrowsing = (): boolean => source?.isGuest.value ?? false;
export const isLowData = (): boolean => source?.lowDataMode.value ?? false;

export interface PictureProps {
  readonly width?: number | string;
  readonly height?: number | string;
  readonly fit?: 'cover' | 'contain';
  /** Shown until the picture is there, and in its place when it fails. */
  readonly placeholder?: ComponentChildren;
  /** What the picture shows; without it screen readers pass it over. */
  readonly label?: string;
  /** Loads before all that wait. */
  readonly priority?: boolean;
  /** Called when the picture has faded in, and hides what lies below it. */
  readonly onShown?: () => void;
  /** Called when the picture fails to load. `retry` loads it again; it is `undefined` when the link is not allowed. */
  readonly onFailure?: (retry: (() => void) | undefined) => void;
  readonly testId?: string;
}

/** A picture of the service, through the app's caches. Its place is kept while it loads. */
export function RemoteImage({ url, ...props }: PictureProps & { readonly url: URL }) {
  const { address, isFresh, refuse } = usePicture(url, props);
  const [drawn, setDrawn] = useState<string>();
  const isDrawn = address !== undefined && drawn === address;
  // The ground stays below a picture while that fades in. Afterwards CSS hides it, without another render.
  const ground = (!isDrawn || isFresh) && <span class={`${css.placeholder} ${isDrawn ? css.covered : ''}`} />;
  return (
    <span
      class={css.picture}
      style={{ width: size(props.width), height: size(props.height) }}
      data-testid={props.testId}
    >
      {props.placeholder === undefined ? ground : !isDrawn && props.placeholder}
      {address && (
        <img
          class={`${css.image} ${isFresh ? css.fading : ''} ${isDrawn ? css.drawn : ''}`}
          style={{ objectFit: props.fit ?? 'cover' }}
          src={address}
          alt={props.label ?? ''}
          decoding={isFresh ? 'async' : 'sync'}
          draggable={false}
          onLoad={({ currentTarget }) => {
            // On a hidden screen nothing fades. `checkVisibility` also makes the browser apply the style before the
            // fading: without that, there would be no transition.
            const fades = isFresh && currentTarget.checkVisibility({ visibilityProperty: true });
            setDrawn(address);
            if (!fades) props.onShown?.();
          }}
          onTransitionEnd={props.onShown}
          onError={refuse}
        />
      )}
    </span>
  );
}

/** Whether a view can show this picture at once. */
export function isAtHand(link: string): boolean {
  const url = source?.resolveLink(link);
  return url !== undefined && source?.addressInMemory(url) !== undefined;
}

/** Like `RemoteImage`, for a link in the service's data. One that is not allowed shows the placeholder. */
export function MediaImageView({ link, ...props }: PictureProps & { readonly link: string }) {
  const url = source?.resolveLink(link);
  return url ? <RemoteImage {...props} url={url} /> : <NoImage {...props} />;
}

function NoImage(props: PictureProps) {
  useEffect(() => props.onFailure?.(undefined), []);
  return (
    <span
      class={css.picture}
      style={{ width: size(props.width), height: size(props.height) }}
      data-testid={props.testId}
    >
      {props.placeholder ?? <span class={css.placeholder} />}
    </span>
  );
}

/** The browser wants a unit; a number is in pixels. */
const size = (value: number | string | undefined) => (typeof value === 'number' ? `${value}px` : value);

type PictureWishes = Pick<PictureProps, 'priority' | 'onFailure'>;

/**
 * A picture's address, for views that draw it in another way than `RemoteImage`: in tiles, behind letters, blurred.
 * `undefined` until it is loaded, and for a link that is not allowed.
 */
export const usePictureAddress = (link: string, wishes: PictureWishes = {}): string | undefined =>
  usePicture(link === '' ? undefined : source?.resolveLink(link), wishes).address;

interface Picture {
  readonly address: string | undefined;
  /** It has just been loaded, and should fade in. */
  readonly isFresh: boolean;
  /** Call it when the picture at the address cannot be drawn. */
  readonly refuse: () => void;
}

/** It doubles after each further failure. */
const firstRetryMs = 5_000;

function usePicture(url: URL | undefined, { priority = false, onFailure }: PictureWishes): Picture {
  const href = url?.href ?? '';
  const [loaded, setLoaded] = useState<{ href: string; address?: string }>();
  useLayoutEffect(() => {
    if (!href) return;
    const wanted = new URL(href);
    source?.retain(wanted);
    return () => source?.release(wanted);
  }, [href]);
  const inMemory = url && source?.addressInMemory(url);
  const replaced = replacements.value.get(href);
  const [attempt, setAttempt] = useState(0);
  const [refused, setRefused] = useState({ href, times: 0 });
  const timesRefused = refused.href === href ? refused.times : 0;
  useEffect(() => {
    // A picture that cannot be drawn is loaded once more. After that, only the next view tries again.
    if (!href || inMemory || timesRefused > 1) return;
    let isWanted = true;
    let stopWaiting = () => {};
    const wanted = new URL(href);
    Promise.resolve(source?.load(wanted, priority)).then(
      () => {
        if (isWanted) setLoaded({ href, address: source?.addressInMemory(wanted) });
      },
      // The placeholder stays. Another try follows when the network is back, or later if the failure may be temporary.
      (error: { mayPass?: boolean }) => {
        if (!isWanted) return;
        const retry = () => setAttempt(attempt + 1);
        const stopFollowing = onNetworkBack(retry);
        const later = error.mayPass ? setTimeout(retry, firstRetryMs * 2 ** attempt) : undefined;
        stopWaiting = () => {
          stopFollowing();
          clearTimeout(later);
        };
        onFailure?.(retry);
      },
    );
    return () => {
      isWanted = false;
      stopWaiting();
    };
  }, [href, inMemory, priority, attempt, timesRefused, replaced]);
  const isLoaded = loaded?.href === href && loaded.address !== undefined;
  const address = isLoaded ? loaded.address : inMemory;
  const refuse = () => {
    if (url && address) source?.drop(url, address);
    setLoaded(undefined);
    setRefused({ href, times: timesRefused + 1 });
    if (timesRefused > 0) onFailure?.(() => setRefused({ href, times: 0 }));
  };
  return { address, isFresh: isLoaded, refuse };
}

interface AvatarProps {
  readonly size: number;
  readonly name: string;
}

/** Another person's picture, or the first two characters of the name. */
export function AvatarCircle(props: AvatarProps & { readonly link?: string; readonly textSize: number }) {
  const url = props.link ? source?.resolveLink(props.link) : undefined;
  return (
    <span
      class={css.avatar}
      style={{ width: size(props.size), height: size(props.size), fontSize: size(props.textSize) }}
    >
      {url ? (
        <RemoteImage url={url} width="100%" height="100%" placeholder={<span class={css.avatarGround} />} />
      ) : (
        firstCharacters(props.name.trim(), 2)
      )}
    </span>
  );
}

/** The signed-in user's picture, one initial, or a person for a guest. */
export function UserAvatar(props: AvatarProps & { readonly url?: URL }) {
  const initial = firstCharacters(props.name.trim(), 1).toUpperCase();
  const stand = initial || <PathIcon commands={icons.person} size={props.size / 2} />;
  return (
    <span
      class={`${css.avatar} ${css.raised}`}
      style={{ width: size(props.size), height: size(props.size), fontSize: size(props.size * 0.42) }}
    >
      {props.url ? (
        <RemoteImage
          url={props.url}
          width="100%"
          height="100%"
          placeholder={<span class={css.avatarGround}>{stand}</span>}
        />
      ) : (
        stand
      )}
    </span>
  );
}
