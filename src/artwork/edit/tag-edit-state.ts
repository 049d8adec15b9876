import { type ReadonlySignal, signal } from '@preact/signals';
import type { AppScope } from '../../app-scope.ts';
import { type ApiError, fateOf } from '../../net/api-error.ts';
import type { Session } from '../../net/session.ts';
import { tellWhoLeft } from '../../state/form-state.ts';
import { hasChanges } from '../../state/merge-changes.ts';
import { PageState } from '../../state/page-state.ts';
import { loadTagTree, type TagTree, treeWithTags } from '../../state/tag-catalogue.ts';
import { UploadApi } from '../../upload/upload-api.ts';
import type { JsonObject } from '../../values/json.ts';
import { ArtworkApi } from '../artwork-api.ts';
import { createTagWithSimilarCheck, type TagCreateResult, tagNotCreated } from '../tags/create-tag.ts';
import { type TagAddPolicy, tagAddPolicyFromJson } from '../tags/tag-add-policy.ts';
import { TagSelection } from '../tags/tag-selection.ts';
import type { Work } from '../work.ts';
import { worksOf } from '../work-store.ts';
import { confirmAiLabelRemoval } from './confirm-ai-label-removal.ts';
import { RotationState } from './rotation-state.ts';

interface Choices {
  /** In ascending order. */
  readonly tagIds: readonly number[];
  readonly watermark: boolean;
  readonly aiArtwork: boolean;
}

interface Sent extends Choices {
  /** The tags that the user had chosen. `tagIds` also holds those that another phone has added. */
  readonly seenIds: readonly number[];
}

const waitForTag = '新 Tag 还在创建，请稍后再保存。';

export type EditorApp = Pick<AppScope, 'api' | 'handleApiErrorWithRecovery'>;

/** A work's tags and marks while its owner changes them. Nothing of them is saved before "保存修改". */
export class TagEditState extends PageState<TagTree> {
  readonly #app: EditorApp;
  readonly #session: Session;
  readonly #api: ArtworkApi;
  readonly #work: Work;
  readonly #returnTo: string;
  readonly selection = new TagSelection();
  readonly rotation: RotationState;
  readonly #tree = signal<TagTree | undefined>(undefined);
  /** `undefined` until the page has loaded. */
  readonly tree: ReadonlySignal<TagTree | undefined> = this.#tree;
  readonly #policy = signal<TagAddPolicy | undefined>(undefined);
  readonly policy: ReadonlySignal<TagAddPolicy | undefined> = this.#policy;
  readonly #watermark = signal(true);
  readonly watermark: ReadonlySignal<boolean> = this.#watermark;
  readonly #aiArtwork = signal(false);
  readonly aiArtwork: ReadonlySignal<boolean> = this.#aiArtwork;
  /** The work's tags and marks when the page was filled. The user's changes are measured against them. */
  #shown: Choices = { tagIds: [], watermark: true, aiArtwork: false };
  /** `#shown` without the tags that are not in the tree, which the page can't show. */
  #opened = this.#shown;
  #sent: Sent | undefined;
  #tagsInTheMaking = 0;

  constructor(app: EditorApp, work: Work) {
    const returnTo = `/artwork/${work.imageId}`;
    super((error) => app.handleApiErrorWithRecovery(error, { returnTo }));
    this.#app = app;
    this.#session = app.api.tokens.session;
    this.#api = new ArtworkApi(app.api);
    this.#work = work;
    this.#returnTo = returnTo;
    this.rotation = new RotationState(app.api, work);
    this.include(this.rotation);
  }

  override async load(): Promise<void> {
    await Promise.all([super.load(), this.loadPolicy()]);
  }

  /** If the policy fails to load, the page works without adding new tags. */
  async loadPolicy(): Promise<void> {
    if (this.#policy.peek()) return;
    const config = await this.newestIfAny('policy', () => new UploadApi(this.#app.api).fetchConfig());
    if (config) this.#policy.value = tagAddPolicyFromJson(config.tag_add);
  }

  protected async fetch(): Promise<TagTree> {
    return this.#knowingTags(await loadTagTree(this.#app.api));
  }

  get #ofWork(): Choices {
    const { tags, watermarkOn, isAiArtwork } = this.#work;
    const tagIds = tags.peek().flatMap(({ tagId }) => tagId ?? []);
    return { tagIds: tagIds.sort((a, b) => a - b), watermark: watermarkOn, aiArtwork: isAiArtwork };
  }

  /** The app's catalogue may be older than the work's tags: then it is loaded again. */
  #knowingTags(tree: TagTree): Promise<TagTree> {
    return treeWithTags(this.#app.api, tree, this.#ofWork.tagIds);
  }

  protected override accept(tree: TagTree): void {
    this.#shown = this.#ofWork;
    this.selection.replace(tree, this.#shown.tagIds);
    this.#watermark.value = this.#shown.watermark;
    this.#aiArtwork.value = this.#shown.aiArtwork;
    this.#opened = { ...this.#shown, tagIds: this.#shown.tagIds.filter((id) => tree.tagById(id)) };
    this.#tree.value = tree;
  }

  override get isUnsaved(): boolean {
    const chosen: Choices = {
      tagIds: [...this.selection.ids.value].sort((a, b) => a - b),
      watermark: this.#watermark.value,
      aiArtwork: this.#aiArtwork.value,
    };
    return this.#tree.value !== undefined && hasChanges(chosen, this.#opened);
  }

  readonly toggleTag = (tagId: number): void => {
    const tree = this.#tree.peek();
    // While saving, the choice stays as it was sent: the page closes after it.
    if (!tree || this.busy.peek()) return;
    // The error may name a family that lacked a tag until now.
    this.showError('');
    this.selection.toggle(tree, tagId);
  };

  readonly createTag = async (parentId: number, name: string): Promise<TagCreateResult> => {
    const tree = this.#tree.peek();
    const policy = this.#policy.peek();
    if (!tree || !policy) return tagNotCreated;
    if (this.busy.peek()) return { ok: false, message: '' };
    this.#tagsInTheMaking++;
    return createTagWithSimilarCheck({
      app: this.#app,
      policy,
      tree,
      parentId,
      name,
      returnTo: this.#returnTo,
      closed: this.closed,
      onCreated: (newTree, tagId) => {
        this.#tree.value = newTree;
        if (!this.selection.ids.peek().has(tagId)) this.toggleTag(tagId);
      },
    }).finally(() => {
      this.#tagsInTheMaking--;
      if (this.errorText.peek() === waitForTag) this.showError('');
    });
  };

  setWatermark(isOn: boolean): void {
    this.#watermark.value = isOn;
  }

  /** The law wants AI pictures to keep their label: whoever takes it away is told so. */
  async setAiArtwork(isAi: boolean): Promise<void> {
    const removesLabel = !isAi && this.#aiArtwork.peek() && this.#work.hasAiLabel;
    if (removesLabel && !(await confirmAiLabelRemoval())) return;
    this.#aiArtwork.value = isAi;
  }

  protected override failedBehind(error: ApiError): void {
    tellWhoLeft(this.#session, error);
  }

  /** True when the page is to close. */
  async save(): Promise<boolean> {
    const tree = this.#tree.peek();
    if (!tree || this.busy.peek()) return false;
    if (this.#tagsInTheMaking > 0) {
      this.showError(waitForTag);
      return false;
    }
    const missing = this.selection.missingRequiredRoots(tree);
    if (missing.length > 0) {
      this.showError(`${missing.join('、')}尚未选择。`);
      return false;
    }
    return this.run(async () => {
      // The reply to a rotation must not arrive after that to the save: it holds older tags.
      await this.rotation.ended();
      const edited = await this.#send(tree);
      worksOf(this.#app.api).mergedWithEdit(this.#work, edited);
    }, this.recover);
  }

  async #send(tree: TagTree): Promise<JsonObject> {
    const { imageId } = this.#work;
    // Another phone may have changed the work since it was shown here.
    await this.#api.fetchImageDetail(imageId);
    const now = this.#ofWork;
    // An earlier save may have arrived although its reply was lost: changes count from what it has saved.
    if (this.#sent) this.#shown = arrivedOf(this.#sent, now, this.#shown);
    const { tagIds: shownIds, ...shown } = this.#shown;
    const tags = this.selection.savableTagIds(await this.#knowingTags(tree), shownIds, now.tagIds);
    const watermark = this.#watermark.peek();
    const aiArtwork = this.#aiArtwork.peek();
    const sent = { tagIds: tags, watermark, aiArtwork };
    this.#sent = { ...sent, seenIds: [...this.selection.ids.peek()] };
    const changes = {
      tags,
      ...(watermark !== shown.watermark && { watermark }),
      ...(aiArtwork !== shown.aiArtwork && { is_ai_artwork: aiArtwork }),
    };
    return this.#api.updateImageTags(imageId, changes).catch(async (error: unknown) => {
      // After a lost reply the work itself tells whether the save has arrived; not after somebody else has
      // signed in.
      if (fateOf(error) !== 'unknown' || !worksOf(this.#app.api).has(this.#work)) throw error;
      await this.#api.fetchImageDetail(imageId).catch(() => {});
      if (JSON.stringify(this.#ofWork) !== JSON.stringify(sent)) throw error;
      return {};
    });
  }
}

/** After a lost reply: for each choice the last value sent, if the work has it now; else the value before. */
const arrivedOf = (sent: Sent, now: Choices, before: Choices): Choices => ({
  tagIds: String(now.tagIds) === String(sent.tagIds) ? sent.seenIds : before.tagIds,
  watermark: now.watermark === sent.watermark ? now.watermark : before.watermark,
  aiArtwork: now.aiArtwork === sent.aiArtwork ? now.aiArtwork : before.aiArtwork,
});
