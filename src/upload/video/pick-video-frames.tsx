import type { AppScope } from '../../app-scope.ts';
import { showSnackMessage } from '../../ui/layers/messages.tsx';
import { SheetRow } from '../../ui/layers/sheet-row.tsx';
import { showStyledBottomSheet } from '../../ui/layers/sheets.tsx';
import { icons } from '../../ui/look/icons.tsx';
import { whilePicking } from '../gates/pick-gallery-images.ts';
import type { IncomingImage } from '../queue/upload-item.ts';
import type { UploadConfig, UploadToolSwitches } from '../upload-config.ts';
import { showVideoFramesPage } from './video-frames-page.tsx';

export const filmIcon = ['r:3,5,18,14,2', 'p:M8 5v14M16 5v14M3 9.7h5M3 14.3h5M16 9.7h5M16 14.3h5'];

/** Asks where more pictures come from; `undefined` when the user goes back. */
export const showAddSheet = (): Promise<'gallery' | 'video' | undefined> =>
  showStyledBottomSheet<'gallery' | 'video'>(
    (close) => (
      <>
        <SheetRow
          icon={icons.image}
          label="从相册选择"
          testId="upload-add-gallery"
          onTap={() => close('gallery')}
        />
        <SheetRow
          icon={filmIcon}
          label="通过视频上传"
          testId="upload-add-video"
          onTap={() => close('video')}
        />
      </>
    ),
    { testId: 'upload-add-sheet', label: '添加图片' },
  );

/** Lets the user pick a video and pictures from it; `undefined` when they go back. */
export async function pickVideoFrames(
  app: Pick<AppScope, 'api' | 'deps'>,
  tools: UploadToolSwitches,
  limits: UploadConfig,
): Promise<readonly IncomingImage[] | undefined> {
  // After "换一个视频" the picker opens again. The browser allows that only right after a tap.
  while (app.deps.canOpenPicker()) {
    const [blob] = await whilePicking(app.deps, () => app.deps.pickFiles({ accept: 'video/*' }));
    if (!blob) return undefined;
    const refusal = tools.refusalOfVideo(blob);
    if (refusal) {
      showSnackMessage(refusal);
      return undefined;
    }
    const pictures = await showVideoFramesPage(app, { name: blob.name, blob }, limits);
    if (pictures?.length !== 0) return pictures;
  }
  return undefined;
}
