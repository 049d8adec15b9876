/*
 * Shows native screens as pages in the layer stack and keeps track of which are open. Each screen
 * is stored with the id of its layer, and the list of open ones is worked out from the stack, so a
 * page that closes by any way drops out by itself. Opening first decides what happens to the page
 * shown now, then pushes the new one. Each page draws through the route table, in an app scope
 * that knows whether its screen is still in front.
 */
import { computed, type ReadonlySignal, signal } from '@preact/signals';
import { useId, useMemo } from 'preact/hooks';
import { AppScopeContext, type OpenRouteOptions, useAppScope } from '../app-scope.ts';
import { layers } from '../ui/layers/layer-stack.ts';
import { pushPage, ScreenContext } from '../ui/layers/layers.tsx';
import { FeaturePage } from '../ui/pages/page-frames.tsx';
import type { AppShellState } from './app-shell-state.ts';
import type { NativeScreen } from './navigation/drawn-screens.ts';
import type { NativeRoot } from './navigation/native-routes.ts';
import { sectionTitleForPath } from './navigation/section-paths.ts';
import { drawNativeScreen } from './route-table.tsx';
import { scopeOfScreen } from './screen-scope.ts';

interface OpenPage {
  readonly layerId: number;
  readonly screen: NativeScreen;
}

/** Native screens that lie as pages over what has led to them: back shows that again as it was. */
export class ScreenPages {
  readonly #shell: AppShellState;
  readonly #pages = signal<readonly OpenPage[]>([]);
  /**
   * A layer that is still moving out no longer counts, so the page below is the shown one as soon
   * as the closing starts.
   */
  readonly #open = computed(() => {
    const open = new Set(layers.layers.filter(({ leaving }) => !leaving).map(({ id }) => id));
    return this.#pages.value.filter(({ layerId }) => open.has(layerId));
  });
  /** The topmost one. */
  readonly shown: ReadonlySignal<NativeScreen | undefined> = computed(() => this.#open.value.at(-1)?.screen);

  constructor(shell: AppShellState) {
    this.#shell = shell;
  }

  open(root: NativeRoot, path: string, options: OpenRouteOptions = {}): void {
    // Without `over` there has to be an open page to leave, as `#leaveFor` takes the last one for
    // granted.
    if (!options.over && this.#leaveFor(root, path, options)) return;
    const screen: NativeScreen = { id: 0, root, path, backHandlers: [], unsavedWork: [] };
    void pushPage(() => <ScreenPage screen={screen} shell={this.#shell} pages={this} />);
    // Relies on `pushPage` having put its layer on top already. Writing the open pages back also
    // drops the entries of closed ones.
    this.#pages.value = [...this.#open.peek(), { layerId: layers.top!.id, screen }];
  }

  /**
   * Leaves the shown page for another tool, by the same rules as between the screens of the shell. True when
   * that tool was open already.
   */
  #leaveFor(root: NativeRoot, path: string, { replace, returns }: OpenRouteOptions): boolean {
    const open = this.#open.peek();
    const last = open.at(-1)!;
    // With pages "/a", "/b" and "/c" open, replacing with "/a" closes the two above it and opens
    // nothing new.
    const before = replace ? open.findLast(({ screen }) => screen.path === path) : undefined;
    const next = returns && last.screen.root === root ? last : before;
    layers.closeAbove((next ?? last).layerId);
    if (!next && (replace || last.screen.path === path)) this.forget(last.screen);
    return next !== undefined;
  }

  /**
   * Does nothing for a screen whose page has closed already, so a late call is harmless.
   */
  forget(screen: NativeScreen): void {
    const page = this.#open.peek().find((one) => one.screen === screen);
    layers.layers.find(({ id }) => id === page?.layerId)?.dismiss();
  }
}

interface ScreenPageProps {
  readonly screen: NativeScreen;
  readonly shell: AppShellState;
  readonly pages: ScreenPages;
}

function ScreenPage({ screen, shell, pages }: ScreenPageProps) {
  const whole = useAppScope();
  const app = useMemo(() => scopeOfScreen(whole, screen, pages), [whole, screen, pages]);
  const titleId = useId();
  const around = useMemo(() => ({ isInFront: true, titleId }), [titleId]);
  return (
    <FeaturePage title={sectionTitleForPath(screen.path)} onBack={() => void layers.back()}>
      <AppScopeContext.Provider value={app}>
        <ScreenContext.Provider value={around}>{drawNativeScreen(screen, shell)}</ScreenContext.Provider>
      </AppScopeContext.Provider>
    </FeaturePage>
  );
}
