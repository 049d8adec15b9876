/*
 * Keeps the state behind the sheet that gives a card another look, from a ready-made template or
 * from a shared code, and that makes and revokes such codes. One load fills the reply with
 * templates, tags, shares and the two earlier looks; the signals hold what the user has picked or
 * typed on top of it. The open tab and those picks together decide `chosen`, which is what gets
 * applied. Every request that changes the card or makes a code runs through the editor's
 * `runAction` with all edits saved first, and a `Once` lets some of them find out after a lost
 * answer whether they took effect.
 */
import { batch, computed, type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../../app-scope.ts';
import { ApiError } from '../../../net/api-error.ts';
import { tellWhoLeft } from '../../../state/form-state.ts';
import { generalFailure, PageState } from '../../../state/page-state.ts';
import { firstCharacters } from '../../../ui/inputs/characters.ts';
import { copyTextWithSnack, showSnackMessage } from '../../../ui/layers/messages.tsx';
import {
  asJsonMap,
  asJsonMapList,
  isJsonObject,
  type JsonObject,
  jsonIntOr,
  jsonIntOrNull,
  textOrEmpty,
} from '../../../values/json.ts';
import type { ActionOptions, CardEditorState } from '../card-editor-state.ts';
import type { CreatorApi, StyleMode } from '../creator-api.ts';
import type { Once } from '../only-once.ts';

export type StyleTab = 'presets' | 'import' | 'export';

interface Styles {
  readonly templates: readonly JsonObject[];
  readonly tags: readonly TemplateTag[];
  readonly shares: readonly JsonObject[];
  readonly backup: JsonObject;
  readonly original: JsonObject;
}

export interface TemplateTag {
  readonly id: string;
  readonly label: string;
}

/**
 * Pasted text is cut to this many characters before it goes into the code field, so a clipboard
 * holding a whole article can't fill it.
 */
const longestPaste = 200;

/**
 * Takes a tag as a plain value or as an object. `code` wins over `id`, and an empty label falls
 * back to the id: `{ code: 'a' }` becomes `{ id: 'a', label: 'a' }`.
 */
const readTag = (tag: unknown): TemplateTag => {
  if (!isJsonObject(tag)) return { id: textOrEmpty(tag), label: textOrEmpty(tag) };
  const id = textOrEmpty(tag.code) || textOrEmpty(tag.id);
  return { id, label: textOrEmpty(tag.label) || id };
};

export const templateId = ({ id }: JsonObject): string => textOrEmpty(id);

/** Ready-made styles for the card, and those that creators hand to each other as codes. */
export class StyleShareState extends PageState<Styles> {
  readonly #editor: CardEditorState;
  readonly #deps: Pick<AppScope, 'api' | 'deps'>;
  readonly #closeSheet: () => void;
  /**
   * Assigned in the constructor, because the first tab depends on the code handed over. `chosen`
   * can still refer to it in its initializer, as a computed runs its function when it is read and
   * not when it is created.
   */
  readonly #tab: ReturnType<typeof signal<StyleTab>>;
  readonly mode = signal<StyleMode>('appearance');
  readonly tagFilter = signal('');
  readonly #template = signal('');
  readonly #found = signal<JsonObject | undefined>(undefined);
  /** The shared style that the entered code stands for. */
  readonly found: ReadonlySignal<JsonObject | undefined> = this.#found;
  readonly #made = signal<JsonObject | undefined>(undefined);
  /** The code that was made last. */
  readonly made: ReadonlySignal<JsonObject | undefined> = this.#made;
  readonly #notice = signal('');
  /**
   * A message from an action covers the load error; once the message is cleared, the load error
   * shows again.
   */
  readonly notice = computed(() => this.#notice.value || this.loadError.value);
  readonly #isApplying = signal(false);
  readonly code = signal('');
  readonly name = signal('');
  readonly showsAuthor = signal(true);

  /**
   * Searches the whole reply and not the filtered list, so a template that the filter hides is
   * still found. Undefined before the first reply.
   */
  readonly template = computed(() =>
    this.reply.value?.templates.find((one) => templateId(one) === this.#template.value),
  );
  readonly templates = computed(() => {
    const filter = this.tagFilter.value;
    const all = this.reply.value?.templates ?? [];
    if (filter === '') return all;
    // A template whose `tags` is no list matches no filter, so it shows only while the filter is
    // empty.
    return all.filter(({ tags }) => Array.isArray(tags) && tags.some((tag) => textOrEmpty(tag) === filter));
  });
  /** The style that the "套用" button applies. */
  readonly chosen = computed<{ readonly template: string } | { readonly code: string } | undefined>(() => {
    // Taken from the share that was looked up and not from the text field, so nothing can be
    // applied before a lookup has succeeded.
    const code = textOrEmpty(this.#found.value?.code);
    if (this.tab.value === 'import') return code ? { code } : undefined;
    // The export tab has nothing to apply and ends up with undefined, like the presets tab before
    // a template is picked.
    return this.tab.value === 'presets' && this.#template.value
      ? { template: this.#template.value }
      : undefined;
  });
  readonly isApplying: ReadonlySignal<boolean> = this.#isApplying;

  constructor(editor: CardEditorState, app: Pick<AppScope, 'api' | 'deps'>, closeSheet: () => void) {
    super();
    this.#editor = editor;
    this.#deps = app;
    this.#closeSheet = closeSheet;
    this.code.value = editor.takeStyleCode();
    // With a code from the editor the sheet opens on the import tab, and the first `load` looks
    // that code up.
    this.#tab = signal<StyleTab>(this.code.peek() ? 'import' : 'presets');
  }

  get tab(): ReadonlySignal<StyleTab> {
    return this.#tab as ReadonlySignal<StyleTab>;
  }

  protected async fetch(signal?: AbortSignal): Promise<Styles> {
    const { api } = this.#editor;
    // Both requests must succeed: when either fails the whole fetch rejects, so there is no reply
    // with templates but without shares.
    const [templates, state] = await Promise.all([
      api.fetchTemplates(signal),
      api.fetchStyleShareState(signal),
    ]);
    return {
      templates: asJsonMapList(templates.templates),
      tags: Array.isArray(templates.tags) ? templates.tags.map(readTag) : [],
      shares: asJsonMapList(state.shares),
      backup: asJsonMap(state.backup),
      original: asJsonMap(state.original),
    };
  }

  protected override accept({ templates: [first] }: Styles): void {
    // Fills in the first template only while none is picked, so a later reply doesn't undo the
    // user's choice.
    if (this.#template.peek() === '' && first) this.#template.value = templateId(first);
  }

  override async load(): Promise<void> {
    // Read before `super.load()` can bring a reply. `load` also runs after a code is made or
    // revoked, and those runs must not repeat the lookup.
    const isFirst = !this.reply.peek();
    await Promise.all([super.load(), isFirst && this.code.peek() !== '' && this.lookup()]);
  }

  chooseTab(tab: StyleTab): void {
    // One batch, so nothing is drawn with the new tab and the notice of the old one.
    batch(() => {
      this.#tab.value = tab;
      this.#notice.value = '';
    });
  }

  chooseTemplate(template: JsonObject): void {
    this.#template.value = templateId(template);
  }

  /** When the filter hides the chosen template, the first visible one is chosen. */
  selectTagFilter(id: string): void {
    batch(() => {
      this.tagFilter.value = id;
      // Reading a computed inside a batch brings it up to date, so this list already follows the
      // filter set one line above.
      const shown = this.templates.value;
      const [first] = shown;
      // When the filter leaves no template at all, the earlier choice stands.
      if (first && !shown.some((one) => templateId(one) === this.#template.value)) this.chooseTemplate(first);
    });
  }

  /**
   * Gives false only when the clipboard returned undefined. An empty clipboard gives true, but
   * leaves the field alone and looks nothing up.
   */
  async pasteCode(): Promise<boolean> {
    const text = await this.#deps.deps.clipboard.readText();
    if (text === undefined) return false;
    if (text !== '') {
      this.code.value = firstCharacters(text, longestPaste);
      await this.lookup();
    }
    return true;
  }

  /** The service finds the code in whatever was pasted. */
  async lookup(): Promise<void> {
    const text = this.code.peek().trim();
    if (text === '') return;
    await this.#try(async () => {
      const { share, own } = await this.#editor.api.lookupStyleShare(text);
      // The sheet may have been left while the request was under way; its answer is then dropped.
      if (!this.isShown) return;
      this.#found.value = asJsonMap(share);
      // Set inside the action, because `#try` clears the line before the action starts. The share
      // is already in `found`, so an own style can be applied too.
      if (own === true) this.#notice.value = '这是你自己分享的排版';
    });
  }

  /** One request at a time; its failure stands in the notice line. */
  async #try(action: () => Promise<void>): Promise<void> {
    this.#notice.value = '';
    let failure: ApiError | undefined;
    // The callback only records the error. It is dealt with after `run` has returned, so the
    // membership prompt isn't awaited inside the run.
    const isDone = await this.run(action, (error) => {
      failure = error;
      return true;
    });
    // Without a recorded failure there is nothing to tell, even if the action wasn't done.
    if (isDone || !this.isShown || !failure) return;
    if (failure.code === 'membership_required') await this.#editor.showMembershipPrompt(failure.message);
    else this.#notice.value = failure.message || generalFailure;
  }

  async makeShareCode(): Promise<void> {
    const name = this.name.peek().trim();
    const showsAuthor = this.showsAuthor.peek();
    // After a lost answer, only codes that were known before tell which one is new.
    if (!this.reply.peek()) await this.load();
    // A snapshot from before the request. If it holds A and a later fetch brings A and B, `find`
    // below picks B as the new code.
    const shown = this.reply.peek()?.shares.map(({ code }) => code);
    // Without the known codes a new one couldn't be told from the old, so no request is sent when
    // the load brought no reply.
    if (!shown) return;
    const once: Once<JsonObject> = {
      what: `style share ${name} ${showsAuthor}`,
      // Puts the fresh answer into `reply`, which is where `find` reads the shares from.
      look: async () => this.replace(await this.fetch()),
      find: () => {
        const made = this.reply.peek()?.shares.find(({ code }) => !shown.includes(code));
        // Undefined as long as no new code is there. Otherwise it has the two fields that
        // `copyMade` reads, with the path built from the code.
        return made && { code: made.code, path: `/style/${textOrEmpty(made.code)}` };
      },
    };
    await this.run(async () => {
      // The service makes the code of the saved card, so all typed changes are sent first.
      const made = await this.#editor.runAction((api) => api.createStyleShare(name, showsAuthor), {
        needsAllSaved: true,
        once,
      });
      if (!made || !this.isShown) return;
      this.#made.value = made.value;
      // Brings the new code into the list of shares; `made` is set first and doesn't wait for
      // this.
      await this.load();
    });
  }

  copyMade(): Promise<unknown> {
    // Call this only once `made` holds a code; the `!` relies on it.
    const { code, path } = this.#made.peek()!;
    const link = this.#deps.api.hosts.canonicalSiteUrl(textOrEmpty(path));
    return copyTextWithSnack(
      this.#deps.deps.clipboard,
      `${textOrEmpty(code)} ${link}`,
      '分享码已复制',
      this.closed,
    );
  }

  async revokeShare(code: string): Promise<void> {
    // Held from before the request, since a failure may arrive when the sheet is already gone and
    // is then told through this session.
    const { session } = this.#deps.api.tokens;
    try {
      await this.#editor.api.revokeStyleShare(code);
      if (this.isShown) showSnackMessage('已停止分享');
      await this.load();
    } catch (error) {
      if (!(error instanceof ApiError)) throw error;
      // Whoever is still here sees the service's own message. Whoever left gets one that names the
      // code, because the list it belonged to is no longer in view.
      if (this.isShown) showSnackMessage(error.message);
      else tellWhoLeft(session, { message: `分享码 ${code} 可能还有效，请再停止一次。` });
    }
  }

  /** Applies the chosen style and closes the sheet. A message offers to undo it for some seconds. */
  async applyChosen(): Promise<void> {
    const chosen = this.chosen.peek();
    // A second tap while a style is being applied does nothing.
    if (!chosen || this.#isApplying.peek()) return;
    // Read before the request, so switching the mode meanwhile doesn't affect what is sent.
    const mode = this.mode.peek();
    this.#isApplying.value = true;
    const applied = await this.#replaceCard((api) =>
      'template' in chosen
        ? api.applyTemplate(chosen.template, mode)
        : api.applyStyleShare(chosen.code, mode),
    ).finally(() => {
      this.#isApplying.value = false;
    });
    // When nothing was applied, the sheet stays open with the choice intact.
    if (!applied) return;
    if (this.isShown) this.#closeSheet();
    // Told even if the user closed the sheet during the request, as the card has changed and the
    // offer to undo belongs to that change.
    this.#tellApplied(applied.value);
  }

  #tellApplied({ import_id, undo_seconds, downgraded }: JsonObject): void {
    const importId = jsonIntOrNull(import_id);
    // `downgraded` may be a flag or a list; an empty list means that nothing was swapped for a
    // free style.
    const hasLost = downgraded === true || (Array.isArray(downgraded) && downgraded.length > 0);
    // Runs through the editor and not through this state's `run`, as the sheet is normally closed
    // by the time it is tapped.
    const undo = () =>
      this.#replaceCard((api) => api.undoStyleImport(importId!).then(() => true as const), {
        success: '已撤销',
        lateFailure: '没能撤销，卡片可能还是新样式。在编辑器的“模板”里可以“恢复导入前的样式”。',
        once: restyledOnce(`undo ${importId}`),
      });
    // The message stays as long as the undo is offered: without a usable `undo_seconds` that is 10
    // * 1000 = 10000 ms.
    showSnackMessage(hasLost ? '已套用（会员样式换成了相近的免费样式）' : '已套用', {
      ms: jsonIntOr(undo_seconds, 10) * 1000,
      testId: 'style-applied',
      ...(importId !== undefined && {
        action: { label: '撤销', testId: 'style-undo', onTap: () => void undo() },
      }),
    });
  }

  async restore(isOriginal: boolean): Promise<void> {
    await this.run(async () => {
      const done = await this.#replaceCard(
        async (api) => {
          await (isOriginal ? api.restoreOriginalStyle() : api.restoreStyleBackup());
          // The restore calls' own results are dropped for `true`, so that the action has the same
          // result type as `restyledOnce`.
          return true as const;
        },
        { success: '已恢复', once: restyledOnce(`restore ${isOriginal}`) },
      );
      if (done && this.isShown) await this.load();
    });
  }

  #replaceCard<T>(
    action: (api: CreatorApi) => Promise<T>,
    options?: Pick<ActionOptions<T>, 'success' | 'once' | 'lateFailure'>,
  ) {
    // `needsAllSaved` stands after the spread, so it holds whatever the options contain: typed
    // changes reach the service before the look is replaced.
    return this.#editor.runAction(action, { ...options, needsAllSaved: true });
  }
}

/** After a lost reply, a changed look on the service shows that the request was done. */
const restyledOnce = (what: string): Once<true> => ({
  what,
  // Different texts give true. Equal ones give undefined instead of false, since `Once<true>`
  // knows no other way to say "not found".
  find: (now, shown) => styleIn(now.json) !== styleIn(shown.json) || undefined,
});

/** What a style changes, and words don't, as one text to compare. */
function styleIn({ page, looks, blocks }: JsonObject): string {
  const { layout, page_style, background_state } = asJsonMap(page);
  // Only the types and their order count. Rewording a text block leaves `['text', 'image']` as it
  // is, while a style that reorders the blocks changes it.
  const types = asJsonMapList(blocks).map(({ block_type }) => block_type);
  return JSON.stringify([layout, page_style, background_state, looks, types]);
}
