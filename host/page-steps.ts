/** The page's place in the history of its frame. */
export interface PageSteps {
  /** Nothing for a page that is new there. */
  readonly position: () => number | undefined;
  /** The app has told it. */
  readonly setPosition: (position: number) => void;
}

/**
 * Keeps each step's place in its state, beside the page's own, where the browser has no Navigation API. Sent as text
 * too: it uses nothing from outside itself.
 */
export function markSteps(moved: () => void): PageSteps {
  interface Mark {
    readonly tavloPosition?: number | undefined;
    readonly own: unknown;
  }
  const getter = (type: { readonly prototype: object }) =>
    Object.getOwnPropertyDescriptor(type.prototype, 'state')!.get!;
  const [stateOf, poppedStateOf] = [getter(History), getter(PopStateEvent)];
  const { pushState, replaceState } = History.prototype;
  const read = () => stateOf.call(history) as Mark | null;
  const ownOf = (state: Mark | null) => (state && 'tavloPosition' in state ? state.own : state);
  const position = () => read()?.tavloPosition;
  const mark = (own: unknown, place: number | undefined): Mark => ({ tavloPosition: place, own });

  let last = position();
  const step = () => {
    last = last === undefined ? undefined : last + 1;
    return last;
  };
  history.pushState = (state, unused, url) => {
    pushState.call(history, mark(state, step()), unused, url);
    moved();
  };
  history.replaceState = (state, unused, url) =>
    replaceState.call(history, mark(state, position()), unused, url);
  Object.defineProperty(history, 'state', { get: () => ownOf(read()) });
  Object.defineProperty(PopStateEvent.prototype, 'state', {
    get() {
      return ownOf(poppedStateOf.call(this) as Mark | null);
    },
  });
  window.addEventListener('popstate', () => {
    // A link to another part of the page makes a step too.
    if (position() === undefined) replaceState.call(history, mark(history.state, step()), '');
    last = position();
    moved();
  });
  return {
    position,
    setPosition(place) {
      last = place;
      replaceState.call(history, mark(history.state, place), '');
    },
  };
}
