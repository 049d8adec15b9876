import { h } from 'preact';
import type { AppScope } from '../../app-scope.ts';
import { pushPage } from '../../ui/layers/layers.tsx';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { lazyView } from '../../ui/pages/lazy-view.tsx';
import type { Work } from '../work.ts';

const TagEditPage = lazyView(() => import('./tag-edit-page.tsx').then((module) => module.TagEditPage));

/** Lets the owner change a work whose details are loaded. Saving changes the `Work` object too. */
export async function openArtworkEditor(app: AppScope, work: Work): Promise<void> {
  const isSaved = await pushPage<boolean>((close) => h(TagEditPage, { app, work, onClose: close }));
  if (isSaved) showSnackMessage('已保存');
}
