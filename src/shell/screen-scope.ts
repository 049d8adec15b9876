import type { AppScope } from '../app-scope.ts';
import type { NativeScreen } from './navigation/drawn-screens.ts';
import type { NavigationState } from './navigation/navigation-state.ts';

/**
 * A screen may finish something after the user has left it. That must not take them away from where they are.
 */
export function scopeOfScreen(
  app: AppScope,
  screen: NativeScreen,
  navigation: Pick<NavigationState, 'shown' | 'forget'>,
): AppScope {
  const isShown = () => navigation.shown.peek() === screen;
  return {
    ...app,
    openRoute(path, options) {
      if (isShown() || options?.fromMessage) app.openRoute(path, options);
      else if (options?.replace) navigation.forget(screen);
    },
    openPath(path) {
      if (isShown()) app.openPath(path);
    },
  };
}
