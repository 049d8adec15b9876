/*
 * Leads the user through the editor's sheets and turns what they choose into requests. Each sheet
 * is awaited for its result, and `undefined` means that nothing was chosen. A new block passes
 * from its creation to `#openNew`, which opens its form unless the user is leaving. Typed changes
 * are flushed when a form closes, and before the preview or the end. Because the user may leave
 * during any wait, `isShown` is checked again before most later steps.
 */
import { type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { whenIdle } from '../../platform/idle-time.ts';
import { pushPage } from '../../ui/layers/layers.tsx';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { lazyView } from '../../ui/pages/lazy-view.tsx';
import type { JsonObject } from '../../values/json.ts';
import { CreatorCardPage } from '../view/card-page.tsx';
import { type EditorSection, saveTexts } from './bar/card-editor-top-bar.tsx';
import { orderWith } from './block-order.ts';
import { selectionKey, uploadFilesOf } from './blocks/upload-files.ts';
import type { CardEditorState } from './card-editor-state.ts';
import type { CreatorApi, PictureReply } from './creator-api.ts';
import { CardEditorData } from './editor-data.ts';
import { blocksSince, type Once } from './only-once.ts';
import { PlatformPickerSheet } from './pickers/platform-picker-sheet.tsx';
import { StatementTemplateList } from './pickers/statement-template-list.tsx';
import { AddBlockSheet } from './sheets/add-block-sheet.tsx';
import { showAppBottomSheet } from './sheets/editor-sheet.tsx';
import { ReorderBlocksSheet } from './sheets/reorder-blocks-sheet.tsx';
import { SocialLinksSheet } from './sheets/social-links-sheet.tsx';

/**
 * Loaded when first needed, or ahead of that by `loadForms`.
 */
const BlockEditor = lazyView(() => import('./blocks/block-editor.tsx').then((module) => module.BlockEditor));
const HeaderBlockEditor = lazyView(() =>
  import('./header/header-block-editor.tsx').then((module) => module.HeaderBlockEditor),
);
/**
 * The keys are the values of `EditorSection`, by which `openSection` looks up its sheet.
 */
const sections = {
  templates: lazyView(() =>
    import('./styles/style-share-sheet.tsx').then((module) => module.StyleShareSheet),
  ),
  design: lazyView(() => import('./design/looks-editor.tsx').then((module) => module.LooksEditor)),
  settings: lazyView(() =>
    import('./settings/card-settings-sheet.tsx').then((module) => module.CardSettingsSheet),
  ),
};

/** Loads the code of all forms early, so that they also open without a network. */
export async function loadForms(): Promise<void> {
  // One after another, each in an idle moment, so that loading doesn't hold up the card.
  for (const form of [BlockEditor, HeaderBlockEditor, ...Object.values(sections)]) {
    await whenIdle();
    await form.preload();
  }
}

/** Opens the editor's sheets over the card, and does what the user chooses there. */
export class CardEditorActions {
  readonly #app: AppScope;
  readonly #state: CardEditorState;
  readonly #close: () => void;
  readonly #isAdding = signal(false);
  /** A new block is on its way to the service. */
  readonly isAdding: ReadonlySignal<boolean> = this.#isAdding;
  readonly #leaving = signal<'done' | 'preview' | undefined>(undefined);
  /** Where the user goes once all typed changes have been sent. */
  readonly leaving: ReadonlySignal<'done' | 'preview' | undefined> = this.#leaving;
  /**
   * The number of the latest opening of a block's form; it only grows.
   */
  #opened = 0;

  constructor(app: AppScope, state: CardEditorState, close: () => void) {
    this.#app = app;
    this.#state = state;
    this.#close = close;
  }

  async openBlockEditor(blockId: number): Promise<void> {
    const state = this.#state;
    if (!state.data.peek()?.blockById(blockId)) return;
    // Lets this call see whether it is still the latest. If form A got 1 and B opens as 2 while A
    // is being saved, A finds 1 !== 2 and leaves the mark on B.
    const mine = ++this.#opened;
    state.markEditing(blockId);
    await showAppBottomSheet((close) => (
      <BlockEditor state={state} blockId={blockId} close={() => close()} />
    ));
    await state.flushSave();
    // Another block may have been opened while this one was saved.
    if (mine === this.#opened) state.markEditing(undefined);
  }

  async editHeader(): Promise<void> {
    const state = this.#state;
    if (!state.data.peek()) return;
    const next = await showAppBottomSheet<'socials'>((close) => (
      <HeaderBlockEditor state={state} close={close} />
    ));
    // The links sheet takes over the saving, so a flush is needed here only when the user goes
    // nowhere else.
    if (next === 'socials') await this.openSocialLinks();
    else await state.flushSave();
  }

  async openSocialLinks(): Promise<void> {
    const state = this.#state;
    if (!state.data.peek()) return;
    // Resolves with the block of the link to edit. It is `undefined` when the sheet is dismissed,
    // and also when `#addSocialLink` closes it; that method then opens the new link itself.
    const blockId = await showAppBottomSheet<number>((close) => (
      <SocialLinksSheet
        state={state}
        isAdding={this.#isAdding}
        onOpen={close}
        onAdd={() => void this.#addSocialLink(() => close())}
      />
    ));
    if (blockId === undefined) await state.flushSave();
    else await this.openBlockEditor(blockId);
  }

  /**
   * The links sheet stays open below the platform picker until the block exists. If the user picks
   * nothing or the block can't be added, they are back at their links.
   */
  async #addSocialLink(closeLinks: () => void): Promise<void> {
    const platform = await showAppBottomSheet<string>((choose) => (
      <PlatformPickerSheet data={this.#state.data.peek()!} close={choose} />
    ));
    if (platform === undefined) return;
    const blockId = await this.#createBlock('link', { platform, display_mode: 'icon' });
    if (blockId === undefined) return;
    // Closed first, so that the new link's form doesn't open on top of the list.
    closeLinks();
    await this.#openNew(blockId);
  }

  async addContent(): Promise<void> {
    const data = this.#state.data.peek();
    if (!data) return;
    const type = await showAppBottomSheet<string>((close) => (
      <AddBlockSheet catalog={data.catalog} close={close} />
    ));
    // The user may have left the editor while the sheet was open.
    if (type !== undefined && this.#state.isShown) await this.#addBlock(data, type);
  }

  /**
   * Takes one of three ways: a 'notice' becomes a 'text' block filled from a template, types in
   * `imageFirst` need a picture before they can exist, and the others start from their default
   * settings.
   */
  async #addBlock(data: CardEditorData, type: string): Promise<void> {
    if (type === 'notice') {
      const texts = await showAppBottomSheet<readonly string[]>((close) => (
        <StatementTemplateList data={data} close={close} />
      ));
      // A dismissed sheet gives no texts, so both are `undefined`. Comparing with `undefined` lets
      // an empty title or text pass.
      const [title, text] = texts ?? [];
      if (title === undefined || text === undefined) return;
      await this.#openNew(await this.#createBlock('text', { title, text }));
    } else if (data.catalog.imageFirst.has(type)) await this.#openNew(await this.#createFromPicture(type));
    else await this.#openNew(await this.#createBlock(type));
  }

  async #openNew(blockId: number | undefined): Promise<void> {
    // Without an id the block was not created, so there is nothing to open.
    if (blockId && this.#isStaying) await this.openBlockEditor(blockId);
  }

  /** Otherwise what opens after a request would lie over the page to which the user leaves the editor. */
  get #isStaying(): boolean {
    return this.#state.isShown && !this.#leaving.peek();
  }

  /** `preset` replaces some of the default settings of a new block of that type. */
  #createBlock(type: string, preset: JsonObject = {}): Promise<number | undefined> {
    // The order of the spreads matters: `preset` comes last and wins. The data must be loaded by
    // now, which the public methods check before they show a sheet.
    const config = { ...this.#state.data.peek()!.catalog.defaultsOf(type), ...preset };
    return this.#whileAdding(() => this.#state.addBlock(type, config));
  }

  /**
   * Gives the new block's id, or `undefined` when the picker can't be loaded, nothing is picked,
   * the user has left or the request fails.
   */
  async #createFromPicture(type: string): Promise<number | undefined> {
    // The picker's code is fetched on demand and may fail to arrive. The user then gets a message,
    // and the optional call below yields `undefined`, which ends the method.
    const pickers = await import('./blocks/pick-block-images.tsx').catch(() => undefined);
    if (!pickers) showSnackMessage('请检查网络后重试。');
    const picked = await pickers?.pickBlockImages(this.#app, { isSingle: true });
    if (!picked || !this.#state.isShown) return undefined;
    const { files, imageIds } = picked;
    // An image that already has an id is used by that id; only without one is the first picked
    // file uploaded.
    const [imageId] = imageIds;
    const send = async (api: CreatorApi) =>
      imageId
        ? api.createBlockFromImage(type, imageId)
        : api.uploadImageBlock(type, (await uploadFilesOf(files, 'image'))[0]);
    const once: Once<PictureReply> = {
      what: `add ${type} ${selectionKey(picked)}`,
      // Makes up a reply from the block itself: among the blocks in `now` that are new since
      // `shown`, the last one of this type counts.
      find: (now, shown) => {
        const added = blocksSince(shown, now).findLast((block) => block.type === type);
        return added && { blockId: added.id, isReviewPending: added.reviewStatus === 'pending', message: '' };
      },
    };
    // `isAdding` covers only the request, not the time that the user spends picking.
    const done = await this.#whileAdding(() => this.#state.runAction(send, { once }));
    if (done?.value.isReviewPending && this.#state.isShown) {
      showSnackMessage('图片已提交审核，通过前只有你能看到');
    }
    return done?.value.blockId;
  }

  /**
   * The flag is cleared on failure too, and the error still reaches the caller.
   */
  async #whileAdding<T>(add: () => Promise<T>): Promise<T> {
    this.#isAdding.value = true;
    try {
      return await add();
    } finally {
      this.#isAdding.value = false;
    }
  }

  /** `chosen`: an order that could not be saved. */
  async reorderBlocks(chosen: readonly number[] = []): Promise<void> {
    const data = this.#state.data.peek();
    if (!data) return;
    const ids = await showAppBottomSheet<readonly number[]>((close) => (
      <ReorderBlocksSheet data={data} chosen={chosen} close={close} />
    ));
    if (!ids || !this.#state.isShown) return;
    // The page is fetched anew within the request, so the chosen order is applied to the blocks
    // that the service has now, not to `data` from before the sheet opened.
    const saved = await this.#state.runAction(
      async (api) => api.reorderBlocks(orderWith(new CardEditorData(await api.fetchPage()), ids)),
      { success: '顺序已保存' },
    );
    // Shows the sheet again with the order that failed, so the user needn't arrange it twice. This
    // repeats until it is saved, dismissed or the editor is left.
    if (!saved && this.#isStaying) await this.reorderBlocks(ids);
  }

  async openSection(section: EditorSection): Promise<void> {
    const state = this.#state;
    if (!state.data.peek()) return;
    const Sheet = sections[section];
    // Nothing has to wait for this: requests of the sheet are sent after the typed changes anyway.
    void state.flushSave();
    await showAppBottomSheet((close) => <Sheet state={state} close={() => close()} />);
  }

  async openPreview(): Promise<void> {
    const data = this.#state.data.peek();
    // Waits for the typed changes, since the preview is a page of its own that should show them.
    if (!data || !(await this.#sendAllChanges('preview'))) return;
    const address = { username: data.username, code: '', source: 'site' } as const;
    // Closing and editing do the same here: the editor lies below the preview, so going back is
    // enough.
    await pushPage((close) => <CreatorCardPage address={address} onClose={close} onEdit={close} />);
  }

  /**
   * The editor closes even if saving failed, after a message; it is not closed a second time when
   * the user has already left.
   */
  async finish(): Promise<void> {
    if (await this.#sendAllChanges('done')) this.#close();
  }

  /** `false` when the user has left the editor meanwhile. */
  async #sendAllChanges(leaving: 'done' | 'preview'): Promise<boolean> {
    // While this is set, `#isStaying` is false, so a block whose request ends during the flush
    // doesn't open its form.
    this.#leaving.value = leaving;
    try {
      await this.#state.flushSave();
    } finally {
      // Cleared also when the flush throws, or no new block would open its form afterwards.
      this.#leaving.value = undefined;
    }
    // Read after the wait, because both may have changed during the flush.
    const { isShown, status } = this.#state;
    // The card that the user sees next lacks the unsaved changes.
    if (isShown && status.peek() === 'failed') showSnackMessage(saveTexts.failed);
    return isShown;
  }
}
