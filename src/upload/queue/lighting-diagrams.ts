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

/** Diagrams of how pictures were lit. The service keeps them with the drafts, and deletes both together. */
export class LightingDiagrams {
  readonly #context: UploadContext;
  readonly #diagrams = signal<readonly LightingDiagram[]>([]);
  /** Those of this batch, each once: the user can choose them for other pictures too. */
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

  /** Loads the diagram of a resumed draft, which only the service has so far. */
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
    // The user may have removed the diagram during the request.
    if (describedDraftId(item.now) === draftId && item.now.lightingOnDraft)
      item.change({ lighting: diagram });
    return diagram;
  }

  /** Sends the diagram at once, or together with the picture if that is still being uploaded. */
  async setItemLighting(item: UploadQueueItem, lighting: LightingDiagram): Promise<void> {
    const { lighting: former, lightingOnDraft, stage } = item.now;
    // Set before the request, so that a work published meanwhile gets the diagram too.
    item.change({ lighting, lightingOnDraft: false });
    try {
      if (stage !== 'staging') await this.store(item, { isWaitedFor: true });
    } catch (error) {
      // Publishing may have stored this very diagram meanwhile.
      if (item.now.lighting !== lighting || !item.now.lightingOnDraft) {
        // Without a reply the service may have either diagram: the former one will be sent again.
        const isKnown = fateOf(error) !== 'unknown' || !former;
        if (item.now.lighting === lighting)
          item.change({ lighting: former, lightingOnDraft: isKnown && lightingOnDraft });
        throw error;
      }
    }
    this.collect([{ lighting }]);
  }

  /** Also deletes it at the service. */
  async clearItemLighting(item: UploadQueueItem): Promise<void> {
    const { api, session } = this.#context;
    const { lighting } = item.now;
    const draftId = describedDraftId(item.now);
    try {
      // Asked even when the draft seems to have none: an upload or a removal may have got no reply.
      if (draftId) await api.deleteDraftLighting(draftId, session.scope);
    } catch (error) {
      // Without a reply the service may have deleted it: if the picture keeps it, it is sent again.
      if (fateOf(error) === 'unknown' && lighting) item.change({ lightingOnDraft: false });
      ignoreMissing(error);
    }
    item.change({ lighting: undefined, lightingOnDraft: false });
  }

  /** Sends the diagram unless the draft has it. While the user is waiting, a missing reply fails at once. */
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
