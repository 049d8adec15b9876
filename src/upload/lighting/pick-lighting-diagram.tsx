/*
 * Asks where a lighting diagram should come from and returns it as a picture with its file name.
 * The first sheet offers a file or the diagrams already used in this batch. A file goes through
 * the gallery picker, a check of its name and a copy into memory; a used diagram is returned as it
 * stands. Going back from either sheet ends the whole choice with `undefined`, so a caller has to
 * treat that as no change.
 */
import type { AppScope } from '../../app-scope.ts';
import type { PickedImage } from '../../platform/dependencies.ts';
import { OutlinedButton, Pressable, TextButton } from '../../ui/inputs/buttons.tsx';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { SheetTitle, showStyledBottomSheet } from '../../ui/layers/sheets.tsx';
import { LocalPicture } from '../../ui/pictures/local-picture.tsx';
import { pickGalleryImages } from '../gates/pick-gallery-images.ts';
import type { LightingDiagram } from '../queue/upload-item.ts';
import type { UploadToolSwitches } from '../upload-config.ts';
import css from './pick-lighting-diagram.module.css';

/**
 * Closing the sheet without a value is the third outcome and gives `undefined`.
 */
type Source = 'file' | 'history';

/** Lets the user choose a diagram from the phone or from this batch; `undefined` when they go back. */
export async function pickLightingDiagram(
  app: Pick<AppScope, 'deps'>,
  used: readonly LightingDiagram[],
  tools: UploadToolSwitches,
): Promise<LightingDiagram | undefined> {
  const source = await showSourceSheet();
  if (source === 'history') return showHistorySheet(used);
  if (source !== 'file') return undefined;
  // `undefined` and an empty list differ here. The first opens the source sheet again, whereas an
  // empty list is truthy, so `files[0]` is `undefined` and the choice ends quietly.
  const files = await pickGalleryImages(app, 1);
  // After the permission dialog the browser blocks the picker, which needs a new tap.
  return files ? readLightingFile(files[0], tools) : pickLightingDiagram(app, used, tools);
}

const showSourceSheet = () =>
  showStyledBottomSheet<Source>(
    (close) => (
      <div class={css.column}>
        <SheetTitle text="添加灯位图" />
        <div class={css.choices}>
          <ChoiceTile glyph="＋" label="选择文件" testId="lighting-choose-file" onTap={() => close('file')} />
          <ChoiceTile
            glyph="▦"
            label="选择本次批量上传使用过的灯位图"
            testId="lighting-choose-history"
            onTap={() => close('history')}
          />
        </div>
        <TextButton label="取消" testId="lighting-cancel" onTap={() => close()} />
      </div>
    ),
    { testId: 'lighting-source-sheet' },
  );

interface ChoiceTileProps {
  readonly glyph: string;
  readonly label: string;
  readonly onTap: () => void;
  readonly testId: string;
}

/**
 * `press` carries `onTap` and `testId` on to the `Pressable`. The glyph is hidden from screen
 * readers, which leaves the label as the name.
 */
const ChoiceTile = ({ glyph, label, ...press }: ChoiceTileProps) => (
  <Pressable {...press} class={css.choice!}>
    <span class={css.glyph} aria-hidden="true">
      {glyph}
    </span>
    {label}
  </Pressable>
);

/**
 * The position serves as the key, as a diagram has no id and the list isn't reordered here. Labels
 * count from 1 but test ids from 0: the first diagram is "灯位图 1" and `lighting-history-0`.
 */
const showHistorySheet = (used: readonly LightingDiagram[]) =>
  showStyledBottomSheet<LightingDiagram>(
    (close) => (
      <div class={css.column}>
        <SheetTitle text="本次批量上传使用过的灯位图" />
        {used.length === 0 && <p class={css.none}>本次批量上传中还没有使用过的灯位图。</p>}
        <div class={css.used}>
          {used.map((diagram, index) => (
            <Pressable
              key={index}
              class={css.diagram!}
              label={`灯位图 ${index + 1}`}
              testId={`lighting-history-${index}`}
              onTap={() => close(diagram)}
            >
              <LocalPicture picture={diagram.picture} />
            </Pressable>
          ))}
        </div>
        <OutlinedButton label="返回" testId="lighting-history-back" onTap={() => close()} />
      </div>
    ),
    { testId: 'lighting-history-sheet' },
  );

/**
 * No file ends silently, but an unsuitable one also gets a message, as the user did choose
 * something. If reading the bytes fails, the error goes on to the caller.
 */
async function readLightingFile(
  file: PickedImage | undefined,
  tools: UploadToolSwitches,
): Promise<LightingDiagram | undefined> {
  if (!file) return undefined;
  // Judged by name alone and before the bytes are read, so an unsuitable file costs no memory.
  if (!tools.takesLighting(file.name)) {
    showSnackMessage('请选择有效的图片文件。');
    return undefined;
  }
  // Copied into memory, as the phone may withdraw the file at any time.
  return { picture: new Blob([await file.readBytes()], { type: file.blob.type }), fileName: file.name };
}
