import { accountPageForLink } from '../account/account-pages.tsx';
import { validateInAppPath } from '../net/in-app-path.ts';
import { pushPage } from '../ui/layers/layers.tsx';
import type { AppController } from './app-controller.ts';
import { isAccountStep, parseRouteLink } from './navigation/links.ts';

/**
 * Opens, one after another, the pages that the service asks a user to go through after signing in: "next" in
 * a link names the following one. Gives the path to open then; `undefined` when the user has left a step
 * undone.
 */
export async function goThroughAccountSteps(
  controller: AppController,
  first: string,
): Promise<string | undefined> {
  let path = first;
  while (isAccountStep(path)) {
    const link = parseRouteLink(path);
    // The deletion page doesn't close by itself: the user may keep the request. The main screen opens it.
    const page = link.path === '/account/deletion' ? undefined : accountPageForLink(controller, link.path);
    if (!page) return path;
    if (!(await pushPage(page))) return undefined;
    path = validateInAppPath(link.query.get('next')) ?? '/';
  }
  return path;
}
