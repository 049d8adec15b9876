/*
 * Carries out what a user can do with one work: react, queue, report, share, edit its tags, and
 * change or delete its pictures. Actions open to guests go through the page's `during`. Changes to
 * the lighting picture share one path that sends the request, tells the result and then reloads
 * the work, since the reply doesn't bring the new state. Requests that change or delete pass a
 * check that the work still belongs to the current store, so a result that arrives after a change
 * of user is dropped silently.
 */
import type { AppScope } from '../../app-scope.ts';
import type { ApiError } from '../../net/api-error.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { showConfirmDialog } from '../../ui/layers/dialogs.tsx';
import { showImageSourceSheet } from '../../ui/layers/image-source-sheet.tsx';
import { layers } from '../../ui/layers/layer-stack.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { ArtworkApi } from '../artwork-api.ts';
import { deleteWork } from '../delete-work.ts';
import { openArtworkEditor } from '../edit/open-artwork-editor.ts';
import { followOf } from '../follows.ts';
import { toggleFavorite, toggleFollow, toggleLike } from '../reactions.ts';
import { openReportDialog } from '../report/report-dialog.tsx';
import { shareLink } from '../share-link.ts';
import type { Work } from '../work.ts';
import { worksOf } from '../work-store.ts';
import { showAddToQueueSheet } from './add-to-queue-sheet.tsx';
import { showPoseAnalysisSheet } from './pose-analysis-sheet.tsx';
import type { WorkLoader } from './work-loader.ts';

interface ActionsPage {
  readonly loader: Pick<WorkLoader, 'load' | 'reload'>;
  /** Runs an action on which a guest may sign in. */
  readonly during: (action: () => Promise<unknown>) => Promise<void>;
  /**
   * Called after a successful deletion, once the message has been shown.
   */
  readonly onDeleted: (work: Work) => void;
  /**
   * Asked after loading, since the user may have swiped to another work in the meantime.
   */
  readonly isInFront: (work: Work) => boolean;
}

/**
 * Actions on one work. They go on when the user swipes to another work, and tell their result also after the
 * page has closed.
 */
export class WorkActions extends ScreenState {
  readonly #app: AppScope;
  readonly #api: ArtworkApi;
  readonly #work: Work;
  readonly #page: ActionsPage;

  constructor(app: AppScope, work: Work, page: ActionsPage) {
    super();
    this.#app = app;
    this.#api = new ArtworkApi(app.api);
    this.#work = work;
    this.#page = page;
  }

  toggleLike(): Promise<void> {
    return this.#page.during(() => toggleLike(this.#app, this.#work, this.#work.path));
  }

  toggleFavorite(): Promise<void> {
    return this.#page.during(() => toggleFavorite(this.#app, this.#work, this.#work.path));
  }

  toggleFollow(userId: number): Promise<void> {
    const follow = followOf(this.#app.api, userId);
    return this.#page.during(() => toggleFollow(this.#app, follow, this.#work.path));
  }

  openQueueSheet(): Promise<void> {
    return this.#page.during(async () => {
      // A guest who doesn't sign in ends the action here, with no sheet and no error.
      if (!(await this.#app.requireSignedIn('queue'))) return;
      const { imageId } = this.#work;
      await showAddToQueueSheet({ imageId, onError: (error) => this.#report(error) });
    });
  }

  async uploadLighting(): Promise<void> {
    const file = await this.#pickPicture();
    // Nothing to upload: the user backed out, or the picture was unreadable and `#pickPicture` has
    // already said so.
    if (!file) return;
    await this.#change('灯位图已保存', () => {
      showSnackMessage('正在上传灯位图…');
      return this.#api.uploadLighting(this.#work.imageId, file);
    });
  }

  async #pickPicture(): Promise<File | undefined> {
    const fromCamera = await showImageSourceSheet();
    // Compared with `undefined` on purpose: `false` is a real choice, a picture from somewhere
    // other than the camera.
    if (fromCamera === undefined) return undefined;
    try {
      // An empty result leaves `picked` undefined, which ends the upload quietly like a cancelled
      // choice.
      const [picked] = await this.#app.deps.pickImages({ fromCamera, multiple: false });
      // Read before the upload: there, an unreadable file would look like a lost connection.
      return picked && new File([await picked.blob.arrayBuffer()], picked.name, { type: picked.blob.type });
    } catch {
      // Reached when the picker itself rejects as well as when the chosen file can't be read.
      showSnackMessage('这张图读取失败，请换一张。');
      return undefined;
    }
  }

  async deleteLighting(): Promise<void> {
    const isMeant = await showConfirmDialog({
      title: '删除灯位图',
      message: '删除当前的灯位图？',
      confirmLabel: '删除',
      confirmTestId: 'lighting-delete-confirm',
    });
    if (isMeant) await this.#change('灯位图已删除', () => this.#api.deleteLighting(this.#work.imageId));
  }

  async deleteImage(): Promise<void> {
    const isMeant = await showConfirmDialog({
      title: '删除图片',
      message: '删除后无法恢复，确定删除这张图片吗？',
      confirmLabel: '删除',
      danger: true,
      confirmTestId: 'delete-confirm',
    });
    if (!isMeant) return;
    await this.run(
      async () => {
        await this.#ask(async () => {
          const failure = await deleteWork(this.#app.api, this.#work);
          // `deleteWork` returns its failure instead of throwing it. Thrown here, it takes the
          // same way through `#ask` and `run` as other errors.
          if (failure) throw failure.error;
        });
        // Not reached when the user has changed during the request, because `#ask` throws then: no
        // message appears and the page isn't told.
        showSnackMessage('图片已删除');
        this.#page.onDeleted(this.#work);
      },
      (error) => this.#report(error),
    );
  }

  /** Opens nothing when the user has gone elsewhere while the details loaded, or has tapped twice. */
  async openTagEditor(): Promise<void> {
    // Remembered before the wait. If another layer is on top afterwards, the editor would open
    // over something the user has turned to since.
    const asker = layers.top;
    const isLoaded = await this.#page.loader.load(this.#work);
    if (!isLoaded || layers.top !== asker || !this.#page.isInFront(this.#work)) return;
    await openArtworkEditor(this.#app, this.#work);
  }

  openPoseSheet(): Promise<void> {
    // The sheet gets a reload bound to this work, so it stays with it even if the page shows
    // another one by then.
    return showPoseAnalysisSheet(this.#work, () => this.#page.loader.reload(this.#work));
  }

  async reportImage(): Promise<void> {
    await this.#page.during(() => openReportDialog(this.#app, 'image', this.#work.imageId));
  }

  shareLink(): Promise<void> {
    return shareLink(this.#app, this.#work.path);
  }

  /** Runs a change whose reply doesn't bring the changed work, and reloads it. */
  async #change(done: string, change: () => Promise<void>): Promise<void> {
    await this.run(
      async () => {
        await this.#ask(change);
        // Told before the reload, so that a slow or failed reload doesn't hold back the news that
        // the change was made.
        showSnackMessage(done);
        await this.#page.loader.reload(this.#work);
      },
      async (error) => {
        await this.#report(error);
        // The reply was lost: the change may have been made.
        if (error.fate === 'unknown') await this.#page.loader.reload(this.#work);
        return true;
      },
    );
  }

  /** Ends the action without a message when somebody else has signed in before the reply. */
  async #ask(request: () => Promise<void>): Promise<void> {
    // A function rather than a value, because the answer can change while the request is under
    // way.
    const isOver = () => !worksOf(this.#app.api).has(this.#work);
    try {
      await request();
    } catch (error) {
      // An error is passed on only while the work is still in the store; otherwise it is swallowed
      // and the action ends below.
      if (!isOver()) throw error;
    }
    if (!isOver()) return;
    // Closing comes first, so that `closed` has a reason to throw. The throw keeps the caller from
    // going on to its success message or reload.
    this.close();
    throw this.closed.reason;
  }

  async #report(error: ApiError): Promise<true> {
    const isHandled = await this.#app.handleApiErrorWithRecovery(error, { returnTo: this.#work.path });
    // Only for errors that the app has not dealt with, so that the user isn't told twice.
    if (!isHandled) showSnackMessage(error.message);
    return true;
  }
}
