import type { AppScope } from '../../app-scope.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { showConfirmDialog } from '../../ui/layers/dialogs.tsx';
import { ArtworkApi } from '../artwork-api.ts';
import type { Work } from '../work.ts';

/** Deletes the pose analysis that the service has made of a work. */
export class PoseAnalysisSheetState extends ScreenState {
  readonly #api: ArtworkApi;
  readonly #work: Work;
  readonly #reload: () => Promise<void>;
  readonly #onDeleted: () => void;

  constructor(app: Pick<AppScope, 'api'>, work: Work, reload: () => Promise<void>, onDeleted: () => void) {
    super();
    this.#api = new ArtworkApi(app.api);
    this.#work = work;
    this.#reload = reload;
    this.#onDeleted = onDeleted;
  }

  async deleteAnalysis(): Promise<void> {
    if (this.busy.peek()) return;
    const isMeant = await showConfirmDialog({
      message: '确定删除这张图片的动作分析吗？原图不会被删除。',
      confirmLabel: '删除',
      danger: true,
      confirmTestId: 'pose-delete-confirm',
    });
    if (!isMeant) return;
    const isDeleted = await this.run(
      () => this.#delete(),
      (error) => {
        this.showError(error.message || '删除动作分析失败');
        return true;
      },
    );
    if (isDeleted) this.#onDeleted();
  }

  async #delete(): Promise<void> {
    try {
      await this.#api.deletePoseAnalysis(this.#work.imageId);
    } catch (error) {
      // The analysis may be gone all the same: the reply was lost, or another phone has deleted it.
      await this.#reload();
      if (this.#work.poseGuidance) throw error;
      return;
    }
    void this.#reload();
  }
}
