import { type ReadonlySignal, signal } from '@preact/signals';
import type { ApiClient } from '../../net/api-client.ts';
import { ArtworkApi } from '../artwork-api.ts';
import { SavedAtOnce } from '../saved-at-once.ts';
import type { Work } from '../work.ts';
import { worksOf } from '../work-store.ts';

/** Whether everybody sees the camera settings of a work. A change is saved at once. */
export class ShootingParamsPublicState extends SavedAtOnce {
  readonly #api: ArtworkApi;
  readonly #isPublic = signal<boolean | undefined>(undefined);
  /** `undefined` until the setting has loaded. */
  readonly isPublic: ReadonlySignal<boolean | undefined> = this.#isPublic;

  constructor(client: ApiClient, work: Work) {
    super(client, work);
    this.#api = new ArtworkApi(client);
  }

  async load(): Promise<void> {
    const isPublic = await this.newestIfAny('public', (signal) =>
      this.#api.fetchShootingParamsPublic(this.work.imageId, signal),
    );
    if (isPublic !== undefined) this.#take(isPublic);
  }

  #take(isPublic: boolean): void {
    this.#isPublic.value = isPublic;
    worksOf(this.client).mergedWithEdit(this.work, { shooting_params_public: isPublic });
  }

  async setPublic(isPublic: boolean): Promise<void> {
    const before = this.#isPublic.peek();
    const change = async () => {
      this.#isPublic.value = isPublic;
      // Aborts an earlier load: its reply would undo the change.
      void this.newest('public', async () => {});
      this.#take(await this.#api.setShootingParamsPublic(this.work.imageId, isPublic));
    };
    await this.save(change, '已保存。', (error) => {
      this.#isPublic.value = before;
      // The reply was lost: the change may have been saved.
      if (error.fate === 'unknown') void this.load();
      return false;
    });
  }
}
