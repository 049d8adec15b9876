/*
 * Shows pictures over the whole screen: either the works of a list, one after another, or a single
 * picture at a fixed address. The page itself only decides which of the two it was given. For a
 * list, one ImageViewerState holds the position and what is known of each work, and PictureStage
 * asks for a picture by its place. Keys, retries and the removal of a favourite go back to that
 * state, whose signals draw the page anew.
 */
import { useState } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { useLoadedState } from '../../state/use-screen-state.ts';
import { pictureOfList } from '../pictures/steady-picture.tsx';
import { shareLink } from '../share-link.ts';
import css from './image-viewer-page.module.css';
import { ImageViewerState, type ViewedList } from './image-viewer-state.ts';
import { PictureStage } from './picture-stage.tsx';
import { SinglePictureFrame } from './single-picture-frame.tsx';
import { ViewerFrame, ViewerPillButton } from './viewer-frame.tsx';
import { ViewerPicture } from './viewer-picture.tsx';

/** One picture at a fixed address. */
export interface FixedPicture {
  readonly link: string;
  /** What the picture shows, such as a lighting diagram. */
  readonly label: string;
}

/**
 * The two are told apart by whether `link` is present, so ViewedList must not get a field of that
 * name.
 */
export type ViewerTarget = ViewedList | FixedPicture;

interface ImageViewerProps {
  readonly target: ViewerTarget;
  readonly onClose: () => void;
}

/** Pictures as large as the screen, to be zoomed into. */
export function ImageViewerPage({ target, onClose }: ImageViewerProps) {
  return 'link' in target ? (
    <FixedViewer {...target} onClose={onClose} />
  ) : (
    <WorkViewer list={target} onClose={onClose} />
  );
}

function FixedViewer({ link, label, onClose }: FixedPicture & Pick<ImageViewerProps, 'onClose'>) {
  const { hosts } = useAppScope().api;
  // An address that parseTrustedUrl does not accept leaves the list empty, so the frame opens
  // without a link to load.
  const links = hosts.parseTrustedUrl(link) ? [link] : [];
  return (
    <SinglePictureFrame title={label} onClose={onClose}>
      {(zoom) => <ViewerPicture links={links} isWhole zoom={zoom} />}
    </SinglePictureFrame>
  );
}

function WorkViewer({ list, onClose }: { list: ViewedList } & Pick<ImageViewerProps, 'onClose'>) {
  const app = useAppScope();
  const state = useLoadedState(() => new ImageViewerState(app, list, onClose));
  const { place, current } = state.position.value;
  // Before the reply has come it is not yet known here that the work can be shared, so the button
  // waits for it.
  const canShare = current.reply.value !== undefined && !current.isTakenDown;
  const share = () => void shareLink(app, current.work.path);
  // Only the side counts, not the distance: at place 3, both 4 and 5 would give the next work. The
  // id is empty where nothing stands on that side.
  const idAt = (one: number) => {
    if (one === place) return current.work.imageId;
    return state.idBeside(one > place ? 1 : -1);
  };
  return (
    <ViewerFrame
      actions={canShare && <ViewerPillButton label="分享" testId="viewer-share" onTap={share} />}
      onClose={onClose}
      onKey={(key) => state.row.press(key)}
    >
      <PictureStage row={state.row} place={place}>
        {(one) => {
          // An empty id draws nothing. The key ties a picture to its work, so its component is not
          // reused for another one.
          const imageId = idAt(one);
          return imageId && <WorkPicture key={imageId} state={state} imageId={imageId} />;
        }}
      </PictureStage>
    </ViewerFrame>
  );
}

/** One picture of the row. It shows the file from the list until a better one has loaded. */
function WorkPicture({ state, imageId }: { state: ImageViewerState; imageId: string }) {
  const viewed = state.viewed(imageId);
  // Kept from the first drawing on, so that the link which is already on screen stays the first
  // one even if the work's data change later.
  const [listed] = useState(() => pictureOfList(viewed.work));
  // Comparing objects is enough, since the state keeps one ViewedWork for each id.
  const isCurrent = state.position.value.current === viewed;
  if (viewed.isTakenDown) return <TakenDown state={state} canUnfavorite={viewed.canUnfavorite} />;
  // The set drops a listed file that is also the wanted one. The row has a single zoom, so only
  // the current picture gets it; otherwise its neighbours would be enlarged with it.
  return (
    <ViewerPicture
      links={[...new Set([listed, ...state.linksOf(viewed)])].filter((link) => link !== '')}
      isWhole={viewed.reply.value !== undefined}
      zoom={isCurrent ? state.row.zoom : undefined}
      loadError={viewed.loadError.value}
      onRetry={() => void state.load()}
    />
  );
}

function TakenDown({ state, canUnfavorite }: { state: ImageViewerState; canUnfavorite: boolean }) {
  return (
    <div class={css.takenDown}>
      <p class={css.takenDownBox} data-testid="viewer-taken-down">
        已下架
      </p>
      {canUnfavorite && (
        <ViewerPillButton
          label="取消收藏"
          busy={state.busy.value}
          testId="viewer-unfavorite"
          onTap={() => void state.unfavoriteTakenDown()}
        />
      )}
    </div>
  );
}
