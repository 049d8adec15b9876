import { type ComponentChildren, createContext } from 'preact';
import { useContext, useEffect, useLayoutEffect, useRef } from 'preact/hooks';
import { type BackHandler, type Layer, type LayerOptions, layers } from './layer-stack.ts';
import css from './layers.module.css';

const LayerContext = createContext<Layer | undefined>(undefined);

/** Back handlers of the screen under all layers; the shell asks them when no layer took the press. */
export const screenBackHandlers: BackHandler[] = [];

/** Lets a view answer back before its page or sheet closes. The newest handler is asked first. */
export function useBack(handler: BackHandler): void {
  const layer = useContext(LayerContext);
  const latest = useRef(handler);
  latest.current = handler;
  useEffect(() => {
    const handlers = layer?.backHandlers ?? screenBackHandlers;
    const mine = () => latest.current();
    handlers.push(mine);
    return () => void handlers.splice(handlers.indexOf(mine), 1);
  }, [layer?.backHandlers]);
}

/** Pushes a full page over everything; resolves to what it was closed with. */
export function pushPage<T = true>(
  render: (close: (result?: T) => void) => ComponentChildren,
  options?: LayerOptions,
): Promise<T | undefined> {
  return layers.open('page', render, options);
}

/** Draws the stack over the screen below it. Only the top layer takes part in focus and reading. */
export function LayerHost({ children }: { children: ComponentChildren }) {
  const open = layers.layers;
  const topId = layers.top?.id;
  return (
    <>
      <div class={css.screen} inert={topId !== undefined}>
        {children}
      </div>
      {open.map((layer) => (
        <LayerFrame key={layer.id} layer={layer} isTop={layer.id === topId} />
      ))}
    </>
  );
}

function LayerFrame({ layer, isTop }: { layer: Layer; isTop: boolean }) {
  const frame = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => takeFocus(frame.current!), []);
  const isPage = layer.kind === 'page';
  return (
    <LayerContext.Provider value={layer}>
      <div
        class={`${css.layer} ${css[layer.kind]} ${layer.leaving ? css.leaving : ''}`}
        inert={!isTop}
        data-testid={layer.testId}
      >
        {!isPage && (
          // biome-ignore lint/a11y: the tap beside is a shortcut; back and Escape do the same.
          <div
            class={css.beside}
            data-testid="layer-beside"
            onClick={layer.dismissible === false ? undefined : layer.dismiss}
          />
        )}
        <div
          ref={frame}
          class={css.content}
          tabIndex={-1}
          {...(isPage ? {} : { role: 'dialog', 'aria-modal': true, 'aria-label': layer.label })}
        >
          {layer.content()}
        </div>
      </div>
    </LayerContext.Provider>
  );
}

/** Moves the focus into a new layer, and back to where it was once the layer has gone. */
function takeFocus(frame: HTMLElement): () => void {
  const before = document.activeElement;
  const first = frame.querySelector<HTMLElement>('[autofocus]') ?? frame;
  first.focus({ preventScroll: true });
  return () => {
    if (before instanceof HTMLElement && before.isConnected) before.focus({ preventScroll: true });
  };
}
