import type { AppScope } from '../../app-scope.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { showConfirmDialog } from '../../ui/layers/dialogs.tsx';
import { ArtworkApi } from '../artwork-api.ts';

/** Takes away what the service has made of a work's pose. */
export class PoseAnalysisSheetState extends ScreenState {
  readonly #api: ArtworkApi;
  readonly #imageId: string;
  readonly #onAsked: () => void;
  readonly #onDeleted: () => void;

  constructor(app: Pick<AppScope, 'api'>, imageId: string, onAsked: () => void, onDeleted: () => void) {
    super();
    this.#api = new ArtworkApi(app.api);
    this.#imageId = imageId;
    this.#onAsked = onAsked;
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
      // Also when its answer was lost or the sheet is closed by now.
      () => this.#api.deletePoseAnalysis(this.#imageId).finally(this.#onAsked),
      (error) => {
        this.showError(error.message || '删除动作分析失败');
        return true;
      },
    );
    if (isDeleted) this.#onDeleted();
  }
}
