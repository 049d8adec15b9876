import type { ComponentChildren } from 'preact';
import { useState } from 'preact/hooks';
import { PictureRow } from './picture-row.ts';
import { PictureStage } from './picture-stage.tsx';
import type { PictureZoom } from './picture-zoom.ts';
import { ViewerFrame } from './viewer-frame.tsx';

interface SinglePictureProps {
  readonly title: string;
  readonly largestScale?: number;
  readonly onClose: () => void;
  /** The picture, to be enlarged by that zoom. */
  readonly children: (zoom: PictureZoom) => ComponentChildren;
}

/** One picture as large as the screen, with nothing beside it. */
export function SinglePictureFrame({ title, largestScale, onClose, children }: SinglePictureProps) {
  const [row] = useState(() => new PictureRow({ has: () => false, turn: () => {} }, largestScale));
  return (
    <ViewerFrame title={title} onClose={onClose} onKey={(key) => row.press(key)}>
      <PictureStage row={row} place={0}>
        {(place) => place === 0 && children(row.zoom)}
      </PictureStage>
    </ViewerFrame>
  );
}
