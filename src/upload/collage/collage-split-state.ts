/*
 * Keeps the state of cutting one collage, from opening it to handing over the pictures. load opens
 * the file and turns its layout into cells; each cell becomes a piece with a crop and perhaps a
 * role. Typed counts change nothing until preview or confirm turns them into cells, and pieces
 * whose cells stay the same are carried over. confirm cuts only after a changed division has been
 * shown, if the user was already looking at pieces. Work that calls the cutter for pieces goes
 * through #guarded, which reports failures and clears the cutting flag.
 */
import { batch, computed, type ReadonlySignal, signal } from '@preact/signals';
import { type PixelRect, pixelRectText } from '../../images/pixels/pixel-rect.ts';
import { ScreenState } from '../../state/screen-state.ts';
import { showNoticeDialog } from '../../ui/layers/dialogs.tsx';
import { showCropPage } from '../crop/crop-page.tsx';
import type { IncomingImage } from '../queue/upload-item.ts';
import type { CollageCutter } from './collage-cutter.ts';
import { countsOf, parseRowCounts, rectsOfRow, rowsWithCounts } from './collage-layout.ts';
import type { OpenedCollage } from './collage-worker.ts';
import { cutPieces, type PieceFiles, TooLarge } from './cut-pieces.ts';
import {
  isHandmade,
  isTrimmed,
  newPiece,
  type PieceRole,
  regionOf,
  type SplitPiece,
  wholeCell,
} from './split-piece.ts';

export interface CollageSplit extends PieceFiles {
  /**
   * The state takes this over: it opens it in load and registers its closing.
   */
  readonly cutter: CollageCutter;
  /** Why the batch can't take that many pictures in place of this one; empty when it can. */
  readonly refusalOf: (count: number) => string;
}

/** Cuts a collage into its pictures. What the preview shows is what is cut. */
export class CollageSplitState extends ScreenState {
  readonly #split: CollageSplit;
  readonly #onDone: (pictures: readonly IncomingImage[]) => void;
  /**
   * Written only here and offered to the page under a read-only type; it is the same signal. The
   * other pairs below work alike.
   */
  readonly #collage = signal<OpenedCollage | undefined>(undefined);
  readonly collage: ReadonlySignal<OpenedCollage | undefined> = this.#collage;
  readonly #countsText = signal('');
  readonly countsText: ReadonlySignal<string> = this.#countsText;
  /** On until the user types how many pictures each row has. */
  #isAutomatic = true;
  /**
   * Also tells #confirm whether the pieces are on screen, so it is more than a matter of display.
   */
  readonly #showsWhole = signal(true);
  readonly showsWhole: ReadonlySignal<boolean> = this.#showsWhole;
  readonly #rows = signal<readonly (readonly SplitPiece[])[]>([]);
  readonly rows: ReadonlySignal<readonly (readonly SplitPiece[])[]> = this.#rows;
  readonly pieces = computed(() => this.#rows.value.flat());
  readonly #isCutting = signal(false);
  readonly isCutting: ReadonlySignal<boolean> = this.#isCutting;
  readonly statusText = computed(() => {
    if (this.#isCutting.value) return '正在分解图片…';
    const count = this.pieces.value.filter(isTrimmed).length;
    return count === 0
      ? '未检测到需要自动去除的纯色边框。'
      : `已自动去除 ${count} 张分割图边缘的纯色分隔边框。`;
  });

  constructor(split: CollageSplit, onDone: (pictures: readonly IncomingImage[]) => void) {
    super();
    this.#split = split;
    this.#onDone = onDone;
    // Registered before load opens the cutter, so closing is arranged even if opening fails.
    this.register(() => split.cutter.close());
  }

  async load(): Promise<void> {
    try {
      const collage = await this.#split.cutter.open();
      // Has to come before #wantedCells, which reads the counts from this text when the layout has
      // no cells.
      this.#countsText.value = String(countsOf(collage.layout.rows));
      const rows = await this.#piecesOf(this.#wantedCells(collage) ?? []);
      if (!this.isShown) return;
      // The page shows its controls as soon as there is a collage. Set together, the three values
      // never appear half changed.
      batch(() => {
        this.#collage.value = collage;
        this.#rows.value = rows;
        this.#showsWhole.value = collage.layout.cells.length === 0;
      });
    } catch {
      if (this.isShown) this.showError('组图分解失败');
    }
  }

  /** The cells by rows, as they will be shown. `undefined` when the typed counts can't be read. */
  #wantedCells({ layout }: OpenedCollage): readonly (readonly PixelRect[])[] | undefined {
    // Cells can span several rows, so each gets a line of its own. Once the user has typed, this
    // is passed over and the counts decide.
    if (this.#isAutomatic && layout.cells.length > 0) return layout.cells.map((cell) => [cell]);
    const counts = parseRowCounts(this.#countsText.peek());
    return counts && rowsWithCounts(layout, counts).map(rectsOfRow);
  }

  /** Pieces whose cell stays the same keep their crop and role. */
  async #piecesOf(
    cells: readonly (readonly PixelRect[])[],
    pieces: readonly SplitPiece[] = this.pieces.peek(),
  ): Promise<readonly (readonly SplitPiece[])[]> {
    // Keyed by position and size as text, because rectsOfRow makes new objects each time and
    // identity would match nothing.
    const known = new Map(pieces.map((piece) => [pixelRectText(piece.cell), piece]));
    const added = cells.flat().filter((cell) => !known.has(pixelRectText(cell)));
    // Only new cells go to the cutter. From 2,3 to 2,4 the upper two are known and four are
    // trimmed; the answers are matched by index.
    const inner = added.length > 0 ? await this.#split.cutter.trim(added) : [];
    for (const [index, cell] of added.entries())
      known.set(pixelRectText(cell), newPiece(cell, inner[index]!));
    return cells.map((row) => row.map((cell) => known.get(pixelRectText(cell))!));
  }

  typeCounts(text: string): void {
    this.#countsText.value = text;
    this.#isAutomatic = false;
  }

  showWhole(): void {
    this.#showsWhole.value = true;
  }

  /** The cells by the counts as typed now. Tells the user when the counts can't be read. */
  async #readCells(): Promise<readonly (readonly PixelRect[])[] | undefined> {
    // Before the collage is loaded there is nothing to read, and the result is `undefined` without
    // a notice.
    const collage = this.#collage.peek();
    const cells = collage && this.#wantedCells(collage);
    if (collage && !cells) {
      const typed = this.#countsText.peek().trim() || '—';
      await showNoticeDialog(
        `每行张数无法解析：${typed}。可以输入 4,4,3,3,3，也支持空格、中文逗号或 + 号分隔。`,
      );
    }
    return cells;
  }

  async preview(): Promise<void> {
    // Read outside #guarded, so a notice about the counts is shown without starting a run.
    const cells = await this.#readCells();
    if (cells) await this.#guarded(() => this.#show(cells));
  }

  async #show(cells: readonly (readonly PixelRect[])[], kept?: readonly SplitPiece[]): Promise<void> {
    // Awaited before anything is set: if trimming fails, the earlier preview stays as it was.
    const rows = await this.#piecesOf(cells, kept);
    batch(() => {
      this.#rows.value = rows;
      this.#showsWhole.value = false;
    });
  }

  /** Back to what was found at first, without anything that was changed since. */
  async restoreDetected(): Promise<void> {
    const collage = this.#collage.peek();
    // Checked before the text is changed, so a run under way doesn't end up beside counts it
    // wasn't started with.
    if (!collage || this.busy.peek()) return;
    this.#countsText.value = String(countsOf(collage.layout.rows));
    this.#isAutomatic = true;
    // The empty list means that no piece is known, so all cells are trimmed afresh and crops and
    // roles are dropped.
    await this.#guarded(() => this.#show(this.#wantedCells(collage) ?? [], []));
  }

  /** Each role belongs to one picture at most, and no picture has both. */
  toggleRole(piece: SplitPiece, role: PieceRole): void {
    this.#change((one) => {
      // Compared by cell, since a change copies the piece but keeps its cell object. Choosing the
      // role a piece already has takes it away.
      if (one.cell === piece.cell) return { ...one, role: one.role === role ? undefined : role };
      return one.role === role ? { ...one, role: undefined } : one;
    });
  }

  #change(change: (piece: SplitPiece) => SplitPiece): void {
    // Builds new arrays instead of writing into the old ones; a signal notifies only when it gets
    // another value.
    this.#rows.value = this.#rows.peek().map((row) => row.map(change));
  }

  #crop({ cell }: SplitPiece, current: PixelRect): void {
    this.#change((one) => (one.cell === cell ? { ...one, current } : one));
  }

  /** Back to the whole cell, including its frame. */
  restorePiece(piece: SplitPiece): void {
    this.#crop(piece, wholeCell(piece.cell));
  }

  async cropPiece(piece: SplitPiece): Promise<void> {
    const { cell, current } = piece;
    // Both the start and the answer count from the corner of the cell. The whole cell is loaded,
    // so a crop can also be widened into the frame that was trimmed off.
    const rect = await showCropPage({
      title: '裁切分割图片',
      hint: '拖动裁切框移动区域，拖动四角调整范围。确定后回到分解预览。',
      start: current,
      load: async () => ({
        picture: await this.#split.cutter.show(cell),
        size: { width: cell.w, height: cell.h },
      }),
    });
    if (rect && this.isShown) this.#crop(piece, rect);
  }

  async confirm(): Promise<void> {
    const cells = await this.#readCells();
    if (cells) await this.#guarded(() => this.#confirm(cells));
  }

  async #confirm(cells: readonly (readonly PixelRect[])[]): Promise<void> {
    const before = this.pieces.peek();
    // Compares positions and sizes in order, so typing the same counts in another way doesn't
    // count as new.
    const isNew =
      String(cells.flat().map(pixelRectText)) !== String(before.map(({ cell }) => pixelRectText(cell)));
    // True when pieces are on screen or one was changed by hand. Otherwise the user has no preview
    // in mind that new counts could contradict, and cutting goes on at once.
    const wasLookedAt = !this.#showsWhole.peek() || before.some(isHandmade);
    if (isNew && wasLookedAt) {
      await this.#show(cells);
      return showNoticeDialog('每行张数已经改变。请先查看新的分解预览，再点“确认分解”。');
    }
    if (isNew) this.#rows.value = await this.#piecesOf(cells);
    // Read again, because the line above may have replaced the pieces.
    const pieces = this.pieces.peek();
    const roles = pieces.filter(({ role }) => role).length;
    if (pieces.length < 2) return showNoticeDialog('至少需要分解成 2 张图片。');
    if (roles === 1) return showNoticeDialog('要建立灯位图关联时，必须同时指定一张例图和一张灯位图。');
    // An example and its diagram take one place in the batch: five pieces with both roles count as
    // 5 - 2 / 2 = 4.
    const refusal = this.#split.refusalOf(pieces.length - roles / 2);
    if (refusal) return showNoticeDialog(refusal);
    this.#isCutting.value = true;
    const cut = (piece: SplitPiece, type: string) => this.#split.cutter.cut(regionOf(piece), type);
    const pictures = await cutPieces(pieces, this.#split, cut);
    // If the user left while the files were being cut, the result is dropped.
    if (this.isShown) this.#onDone(pictures);
  }

  async #guarded(action: () => Promise<void>): Promise<void> {
    await this.run(async () => {
      try {
        await action();
      } catch (error) {
        // TooLarge carries a text meant for the user; any other error gets the general one.
        if (this.isShown) await showNoticeDialog(error instanceof TooLarge ? error.message : '组图分解失败');
      } finally {
        // Also reached after a refusal or a failure, so the button never keeps its cutting label.
        this.#isCutting.value = false;
      }
    });
  }
}
