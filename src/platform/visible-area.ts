import { isIPhone } from './iphone.ts';

export interface VisibleArea {
  /** What the keyboard's opening hides of the page at either end, in CSS pixels. */
  readonly top: number;
  readonly bottom: number;
  readonly isKeyboardOpen: boolean;
}

interface PageMeasures {
  readonly pageHeight: number;
  /** The page's height while nobody was typing. */
  readonly heightAtRest: number;
  readonly isEditing: boolean;
  readonly viewport: { readonly height: number; readonly offsetTop: number; readonly scale: number };
}

/** The browser's own bars take less than this; an on-screen keyboard takes more. */
const leastKeyboard = 100;

const isEnlarged = ({ scale }: { readonly scale: number }) => scale > 1.01;

/** A browser makes either the whole page smaller for its keyboard, or only the part that is seen. */
export function visibleArea({ pageHeight, heightAtRest, isEditing, viewport }: PageMeasures): VisibleArea {
  const isKeyboardOpen = isEditing && !isEnlarged(viewport) && heightAtRest - viewport.height > leastKeyboard;
  const top = isKeyboardOpen ? Math.max(0, Math.round(viewport.offsetTop)) : 0;
  const bottom = isKeyboardOpen ? Math.max(0, Math.round(pageHeight - viewport.height - top)) : 0;
  return { top, bottom, isKeyboardOpen };
}

/**
 * Tells what the on-screen keyboard leaves of the page, at each change, and how high the page was before. Returns the
 * undo.
 */
export function followVisibleArea(listener: (area: VisibleArea, heightAtRest: number) => void): () => void {
  const viewport = window.visualViewport;
  if (!viewport) return () => {};
  let last: VisibleArea = { top: 0, bottom: 0, isKeyboardOpen: false };
  let rest = { width: window.innerWidth, height: window.innerHeight };
  const update = () => {
    const isEditing = isTextFocused();
    const page = { width: window.innerWidth, height: window.innerHeight };
    if (!isEditing || page.width !== rest.width) rest = page;
    const area = visibleArea({ pageHeight: page.height, heightAtRest: rest.height, isEditing, viewport });
    const isSame = area.top === last.top && area.bottom === last.bottom;
    if (isSame && area.isKeyboardOpen === last.isKeyboardOpen) return;
    last = area;
    listener(area, rest.height);
  };
  viewport.addEventListener('resize', update);
  viewport.addEventListener('scroll', update);
  return () => {
    viewport.removeEventListener('resize', update);
    viewport.removeEventListener('scroll', update);
  };
}

/**
 * An iPhone zooms into the page at each field with small letters. This prevents it, and people can still zoom in
 * themselves. Not on Android, where it would forbid that too.
 */
export function keepSizeWhileTyping(): void {
  const viewport = document.querySelector<HTMLMetaElement>('meta[name="viewport"]');
  if (viewport && isIPhone()) viewport.content += ', maximum-scale=1';
}

/** Tells whether someone has enlarged the whole page with two fingers, now and at each change. */
export function followPageZoom(listener: (isZoomed: boolean) => void): () => void {
  const viewport = window.visualViewport;
  if (!viewport) return () => {};
  const update = () => listener(isEnlarged(viewport));
  update();
  viewport.addEventListener('resize', update);
  return () => viewport.removeEventListener('resize', update);
}

/** Looks into frames too, where their page may be read. */
function isTextFocused(): boolean {
  let focused = document.activeElement;
  while (focused instanceof HTMLIFrameElement) focused = focused.contentDocument?.activeElement ?? null;
  return focused?.matches('input, textarea, [contenteditable]') ?? false;
}
