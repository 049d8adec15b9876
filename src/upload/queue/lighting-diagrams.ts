import { type ReadonlySignal, signal } from '@preact/signals';
import { fateOf } from '../../net/api-error.ts';
import { ignoreMissing } from './stored-drafts.ts';
import type { UploadContext } from './upload-context.ts';
import {
  describedDraftId,
  type IncomingImage,
  type LightingDiagram,
  type UploadQueueItem,
} from './upload-item.ts';

/** How the pictures were lit. A picture's diagram lies with its draft, and goes with it. */
export class LightingDiagrams {
  readonly #context: UploadContext;
  readonly #diagrams = signal<readonly LightingDiagram[]>([]);
  /** The distinct ones that came with pictures of this batch. */
  readonly diagrams: ReadonlySignal<readonly LightingDiagram[]> = this.#diagrams;

  constructor(context: UploadContext) {
    this.#context = context;
  }

  collect(images: readonly Pick<IncomingImage, 'lighting'>[]): void {
    const known = this.#diagrams.peek();
    const added = images.flatMap(({ lighting }) => lighting ?? []);
    const isNew = (diagram: LightingDiagram) => known.every(({ picture }) => picture !== diagram.picture);
    this.#diagrams.value = [...known, ...added.filter(isNew)];
  }

  /** Of a draft that was taken up again only the service has it. */
  loadItemLighting(item: UploadQueueItem): void {
    this.read(item).catch(() => {});
  }

  async read(item: UploadQueueItem): Promise<LightingDiagram | undefined> {
    const { lighting, lightingOnDraft } = item.now;
    const draftId = describedDraftId(item.now);
    if (lighting || !lightingOnDraft || !draftId) return lighting;
    const { api, session } = this.#context;
    const bytes = await api.fetchDraftLighting(draftId, session.scope);
    const diagram = { picture: new Blob([bytes]), fileName: 'lighting.jpg' };
    // It may have been removed meanwhile.
    if (describedDraftId(item.now) === draftId && item.now.lightingOnDraft)
      item.change({ lighting: diagram });
    return diagram;
  }

  /** It goes to the service at once, or with the picture that is still on its way there. */
  async setItemLighting(item: UploadQueueItem, lighting: LightingDiagram): Promise<void> {
    const { lighting: former, lightingOnDraft, stage } = item.now;
    // A work that is published meanwhile takes it along.
    item.change({ lighting, lightingOnDraft: false });
    try {
      if (stage !== 'staging') await this.store(item, { isWaitedFor: true });
    } catch (error) {
      // Publishing may have stored this very diagram meanwhile.
      if (item.now.lighting !== lighting || !item.now.lightingOnDraft) {
        // Without an answer nobody knows which of the two the service has: the former one goes there again.
        const isKnown = fateOf(error) !== 'unknown' || !former;
        if (item.now.lighting === lighting)
          item.change({ lighting: former, lightingOnDraft: isKnown && lightingOnDraft });
        throw error;
      }
    }
    this.collect([{ lighting }]);
  }

  /** The service forgets it too. */
  async clearItemLighting(item: UploadQueueItem): Promise<void> {
    const { api, session } = this.#context;
    const { lighting } = item.now;
    const draftId = describedDraftId(item.now);
    try {
      // One whose storing or removal got no answer may lie there too.
      if (draftId) await api.deleteDraftLighting(draftId, session.scope);
    } catch (error) {
      // Nobody knows whether it is still there: as long as the picture has it, it goes there again.
      if (fateOf(error) === 'unknown' && lighting) item.change({ lightingOnDraft: false });
      ignoreMissing(error);
    }
    item.change({ lighting: undefined, lightingOnDraft: false });
  }

  /** The draft gets the diagram that it lacks. A user who waits for it hears at once when no answer comes. */
  async store(item: UploadQueueItem, { isWaitedFor = false } = {}): Promise<void> {
    const { api, session } = this.#context;
    const { draftId, lighting, lightingOnDraft } = item.now;
    if (!lighting || lightingOnDraft || !draftId) return;
    const file = { name: lighting.fileName, blob: lighting.picture };
    const send = () => api.uploadDraftLighting(draftId, file, session.scope);
    await (isWaitedFor ? send() : session.untilAnswered(send));
    session.scope.signal.throwIfAborted();
    const { now } = item;
    // Meanwhile the picture may have been cut, or have got another diagram.
    if (now.draftId === draftId && now.lighting === lighting) item.change({ lightingOnDraft: true });
    else await this.store(item, { isWaitedFor });
  }
}
