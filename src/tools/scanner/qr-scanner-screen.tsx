/*
 * Draws the scanner page and connects it to a QrScannerState, which decides about the camera,
 * permissions and codes. The page tells that state when it is covered or left. While there is a
 * camera, `LivePicture` feeds it frames in a loop; on a fault `CameraErrorView` takes its place.
 * The strip for picking a picture from the album stays in both cases, so scanning is possible
 * without a camera.
 */
import { useEffect, useRef } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import type { LiveCamera } from '../../platform/camera.ts';
import { colourStatusBar } from '../../platform/status-bar.ts';
import { useLoadedState } from '../../state/use-screen-state.ts';
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { layers } from '../../ui/layers/layer-stack.ts';
import { useBack, useIsInFront, usePageTitleId } from '../../ui/layers/layers.tsx';
import { NoticeBanner, PermissionBanner } from '../../ui/layers/messages.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { Spinner } from '../../ui/look/spinner.tsx';
import { CameraErrorView } from './camera-error-view.tsx';
import { sharedQrScanner } from './code-reader.ts';
import { showForeignCodeSheet } from './foreign-code-sheet.tsx';
import css from './qr-scanner-screen.module.css';
import { QrScannerState, readerMissingText } from './qr-scanner-state.ts';

/**
 * Used for the page and the status bar alike, so that they look like one surface.
 */
const ground = '#0b0a10';

/** The pause between two readings of the live picture. */
const pauseMs = 250;
/** The pause while the code reader can't be loaded. */
const longPauseMs = 2000;

/** "扫一扫": finds out where the codes of creators and works lead. */
export function QrScannerScreen({ onRoute }: { onRoute: (path: string) => void }) {
  const { deps } = useAppScope();
  const scanner = useLoadedState(
    () =>
      new QrScannerState({
        deps,
        reader: sharedQrScanner,
        // The state waits for the promise of this sheet, and ignores other codes until it is
        // closed.
        showForeignCode: (text) => showForeignCodeSheet(deps.clipboard, text),
        onRoute,
      }),
  );
  // The effect returns what `colourStatusBar` gives back, which Preact then uses as the clean-up
  // on leaving.
  useEffect(() => colourStatusBar(ground), []);
  const isInFront = useIsInFront();
  // Another layer on top turns the camera off, and it starts again once this page is in front.
  useEffect(() => scanner.setCovered(!isInFront), [scanner, isInFront]);
  useBack(() => {
    scanner.leave();
    return false;
  });
  // Reading `.value` while rendering subscribes the page, so it switches by itself between live
  // picture and error view.
  const camera = scanner.camera.value;
  const fault = scanner.fault.value;
  // The key is the id of the stream: a new camera gets a new video element and a fresh reading
  // loop. When a fault appears, the live picture is removed and its loop ends with it.
  return (
    <div class={css.page} style={{ background: ground }} data-testid="scan-page">
      {fault ? (
        <CameraErrorView
          fault={fault}
          canAskAgain={scanner.canAskAgain.value}
          isTrying={scanner.busy.value}
          onRetry={() => void scanner.tryCameraAgain()}
          onOpenSettings={() => void scanner.openSettings()}
        />
      ) : (
        <div class={css.view}>
          {camera && <LivePicture key={camera.picture.id} camera={camera} scanner={scanner} />}
          <div class={css.frame} data-testid="scan-frame" />
        </div>
      )}
      <div class={css.top}>
        <div class={css.bar}>
          <Pressable class={css.close!} label="关闭" testId="scan-close" onTap={() => layers.back()}>
            <PathIcon commands={icons.close} size={22} />
          </Pressable>
          <h1 class={css.title} id={usePageTitleId()}>
            扫一扫
          </h1>
        </div>
        {scanner.explains.value && (
          <PermissionBanner
            title="相机权限使用说明"
            text="扫一扫需要使用相机识别创作者卡片和作品的二维码，画面只在手机上识别，不会上传。"
          />
        )}
      </div>
      <ScanAlbumStrip scanner={scanner} />
    </div>
  );
}

/** Shows the camera's live picture and reads codes in it again and again. */
function LivePicture({ camera, scanner }: { camera: LiveCamera; scanner: QrScannerState }) {
  const video = useRef<HTMLVideoElement>(null);
  useEffect(() => {
    const element = video.current!;
    element.srcObject = camera.picture;
    // `play` rejects when the camera stops right away.
    element.play().catch(() => {});
    // Holds the next reading. `isOver` is needed besides it, because clearing the timer can't stop
    // a reading that is already being awaited.
    let timer: ReturnType<typeof setTimeout>;
    let isOver = false;
    // The next reading is planned only when this one has ended, so two never overlap, however slow
    // the reader or however long a sheet stays open.
    const look = async () => {
      try {
        // Without current data there is no picture to build a VideoFrame from, so this round is
        // skipped.
        if (element.readyState >= HTMLMediaElement.HAVE_CURRENT_DATA)
          await scanner.readFrame(new VideoFrame(element));
      } finally {
        // Being in `finally`, this keeps the loop alive after a failed reading as well. It waits
        // 250 ms, or 2000 ms while the reader is missing; `peek` reads that without subscribing.
        if (!isOver) timer = setTimeout(look, scanner.isReaderMissing.peek() ? longPauseMs : pauseMs);
      }
    };
    // Only the first picture starts the loop; from then on the timer carries it.
    element.addEventListener('loadeddata', look, { once: true });
    // The flag comes first, so that a reading which ends later plans no other.
    return () => {
      isOver = true;
      element.removeEventListener('loadeddata', look);
      clearTimeout(timer);
      // Detaches the stream from the element. Stopping the camera is left to the scanner's state.
      element.srcObject = null;
    };
  }, [camera, scanner]);
  // Muted and inline, as mobile browsers otherwise may refuse to play without a tap or may open
  // the video full screen.
  return <video ref={video} class={css.picture} muted playsInline disablePictureInPicture />;
}

function ScanAlbumStrip({ scanner }: { scanner: QrScannerState }) {
  const isWithoutCamera = scanner.fault.value !== undefined;
  // A camera fault takes precedence over a missing reader. With neither, this is `false` and no
  // banner appears.
  const message = isWithoutCamera
    ? '相机打不开，可以从相册选二维码图片。'
    : scanner.isReaderMissing.value && readerMissingText;
  return (
    <div class={css.album} data-testid={isWithoutCamera ? 'scan-album-fallback' : 'scan-album'}>
      {message && <NoticeBanner message={message} />}
      <Pressable
        class={css.albumButton!}
        busy={scanner.isReadingPicture.value}
        testId="scan-pick-picture"
        onTap={() => void scanner.scanPickedPicture()}
      >
        {scanner.isReadingPicture.value && <Spinner size={18} />}
        从相册选二维码图片
      </Pressable>
    </div>
  );
}
