import { BrowserJournal } from './browser-journal.ts';
import { BrowserPhotoLibrary } from './browser-photo-library.ts';
import { BrowserStorage } from './browser-storage.ts';
import { BrowserCacheFolder } from './cache-folder.ts';
import { clipboard } from './clipboard.ts';
import type { AppDependencies, AppPermission, PermissionAnswer } from './dependencies.ts';
import { fetchOrTakeReply } from './first-request.ts';
import { HostAddresses, linkForOthers, webPageAddress } from './host-addresses.ts';
import { clearWebCookies, HostHttpClient } from './host-http-client.ts';
import { readHostSettings } from './host-settings.ts';
import { pickFiles, pickImages } from './image-picker.ts';
import { incomingLinks, lifecycle, network, systemBack } from './phone-events.ts';
import { spareSteps } from './spare-steps.ts';
import { startNote } from './start-note.ts';
import { systemServices } from './system-services.ts';
import { createUnfinishedWork } from './unfinished-work.ts';
import { updateService } from './update-service.ts';
import { createWebView } from './web-view.ts';

/** What a browser gives the app of the phone. */
export function createBrowserPhone(): AppDependencies {
  const settings = readHostSettings();
  const primary = new URL(settings.service);
  const alternate = primary.host.startsWith('www.') ? new URL(primary) : undefined;
  if (alternate) alternate.host = primary.host.slice('www.'.length);
  const isTestRun = settings.testRun === true;
  const addresses = new HostAddresses(settings);
  return {
    service: { primary, alternate },
    pickImages,
    canOpenPicker: () => navigator.userActivation.isActive,
    pickFiles,
    linkForOthers,
    createWebView,
    secureStorage: new BrowserStorage(),
    startNote,
    systemServices,
    httpClient: new HostHttpClient(settings, navigator.userAgent, fetchOrTakeReply),
    mediaAddress: (url) => addresses.relayed(url),
    cacheFolder: (name) => new BrowserCacheFolder(name),
    clearWebCookies,
    // Files and pages of the service come through the host, where the user is signed in.
    openExternalUrl: async (url) =>
      [primary.origin, alternate?.origin].includes(url.origin)
        ? openTab(webPageAddress(url))
        : openForeignUrl(url.href),
    clock: { now: () => Date.now(), elapsed: () => performance.now() },
    random: Math.random,
    isTestRun,
    lifecycle,
    network,
    systemBack,
    incomingLinks,
    clipboard,
    queryPermission: async (permission) => (isTestRun ? undefined : askPermissionState(permission)),
    // A page has no way to the browser's settings.
    openAppSettings: async () => false,
    closeApp,
    openCamera: () =>
      import('./camera.ts').then(
        (camera) => camera.openCamera(),
        () => 'other',
      ),
    vibrate: () => void navigator.vibrate?.(20),
    updateService,
    unfinishedWork: createUnfinishedWork(),
    journal: new BrowserJournal(),
    photoLibrary: new BrowserPhotoLibrary(),
  };
}

function openForeignUrl(address: string): boolean {
  // It would run in this page, with the user's session.
  if (address.startsWith('javascript:')) return false;
  if (!/^https?:/.test(address)) {
    // Calls, mails and messages go to other apps; nothing tells whether one took them.
    const link = document.createElement('a');
    link.href = address;
    link.click();
    return true;
  }
  // Foreign sites, such as payment pages, must not learn the host's address. Only here: the host recognises the app's
  // own requests by their referrer.
  const policy = document.createElement('meta');
  policy.name = 'referrer';
  policy.content = 'no-referrer';
  document.head.append(policy);
  const isOpen = openTab(address);
  // Removing the element alone would leave its policy in force.
  policy.content = 'strict-origin-when-cross-origin';
  policy.remove();
  return isOpen;
}

/** Must run inside the user's tap, or the browser blocks it. */
function openTab(address: string): boolean {
  const opened = window.open(address, '_blank');
  if (opened) opened.opener = null;
  return opened !== null;
}

async function askPermissionState(permission: AppPermission): Promise<PermissionAnswer | undefined> {
  if (permission === 'mediaLocation') return undefined;
  const status = await navigator.permissions
    .query({ name: permission as PermissionName })
    .catch(() => undefined);
  return status?.state;
}

/** A window that the user opened can't close itself: it shows a farewell page instead. */
function closeApp(): void {
  window.close();
  const sayGoodbye = () => location.replace('closed.html');
  // Else going back from that page would open the app again. Not within the step back: Firefox would add the page to
  // its history, instead of replacing the app.
  if (spareSteps) spareSteps.goToStart(() => setTimeout(sayGoodbye));
  else sayGoodbye();
}
