import { useEffect, useState } from 'preact/hooks';
import { Zoomed } from '../../artwork/viewer/picture-stage.tsx';
import { SinglePictureFrame } from '../../artwork/viewer/single-picture-frame.tsx';
import { pushPage } from '../../ui/layers/layers.tsx';
import { LocalPicture } from '../../ui/pictures/local-picture.tsx';

interface OriginalPictureProps {
  /** A smaller copy, shown until the original is loaded. */
  readonly picture: Blob;
  readonly rotation: number;
  readonly readOriginal: () => Promise<Blob>;
}

/** "原图": a picked picture as large as the screen. */
export async function showOriginalPicture(props: OriginalPictureProps): Promise<void> {
  await pushPage((close) => <OriginalPicturePage {...props} onClose={() => close()} />, {
    testId: 'upload-original-view',
  });
}

function OriginalPicturePage(props: OriginalPictureProps & { readonly onClose: () => void }) {
  const { rotation, readOriginal, onClose } = props;
  const [picture, setPicture] = useState(props.picture);
  useEffect(() => {
    // If the original can't be read, the copy stays.
    readOriginal().then(setPicture, () => {});
  }, []);
  return (
    <SinglePictureFrame title="原图" largestScale={6} onClose={onClose}>
      {(zoom) => (
        <Zoomed zoom={zoom}>
          <LocalPicture picture={picture} rotation={rotation} contain />
        </Zoomed>
      )}
    </SinglePictureFrame>
  );
}
