import { accountPageForLink } from '../account/account-pages.tsx';
import { validateInAppPath } from '../net/in-app-path.ts';
import { pushPage } from '../ui/layers/layers.tsx';
import type { AppController } from './app-controller.ts';
import { isAccountStep, parseRouteLink } from './navigation/links.ts';

/**
 * Opens the page of each step over the one that signed in, one after another: "next" in a link names the one that
 * follows. Gives where the user goes on; nothing when they have left a step open.
 */
export async function goThroughAccountSteps(
  controller: AppController,
  first: string,
): Promise<string | undefined> {
  let path = first;
  while (isAccountStep(path)) {
    const link = parseRouteLink(path);
    // Whoever has asked for the deletion of the account may stay with it: that page never ends by itself.
    const page = link.path === '/account/deletion' ? undefined : accountPageForLink(controller, link.path);
    if (!page) return path;
    if (!(await pushPage(page))) return undefined;
    path = validateInAppPath(link.query.get('next')) ?? '/';
  }
  return path;
}
