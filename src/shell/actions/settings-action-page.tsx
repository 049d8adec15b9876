/*
 * Connects the settings page to the shell: it passes in the controller's and the start-up code's
 * functions, and the navigation settings as a ready element. When the page closes, its result is
 * translated into an `ActionResult`, which `ShellActions` carries out.
 */
import { SettingsPage } from '../../account/settings/settings-page.tsx';
import { takeNewBuild } from '../../update/take-new-build.ts';
import type { AppController } from '../app-controller.ts';
import type { NavLayoutState } from '../more/nav-layout-state.ts';
import { NavSettings } from '../more/nav-settings.tsx';
import { openLegalDocument } from '../startup/legal-document-page.tsx';
import { offerUpdate } from '../startup/offer-update.ts';
import type { ActionResult } from './shell-actions.tsx';

interface SettingsActionProps {
  readonly controller: AppController;
  readonly navLayout: NavLayoutState;
  readonly section?: string;
  readonly onClose: (result: ActionResult) => void;
}

/** The settings, with what they need of the shell. */
export function SettingsActionPage({ controller, navLayout, section, onClose }: SettingsActionProps) {
  // A route wins over reloading the web page: with a `route` and `changed` both set,
  // `ShellActions` opens the route and skips the reload. `profileChanged` refreshes the account in
  // either case.
  return (
    <SettingsPage
      section={section}
      reloadConfig={() => controller.reloadConfig()}
      takeNewBuild={(closed) => takeNewBuild(controller.deps, closed)}
      showUpdateSheet={offerUpdate}
      openLegalDocument={(document) => void openLegalDocument(document)}
      navSettings={<NavSettings navLayout={navLayout} onChanged={() => {}} />}
      onClose={({ route, changed, profileChanged }) =>
        onClose({ path: route, reloadsWeb: changed, reloadsAccount: profileChanged })
      }
    />
  );
}
