import { useEffect, useState } from 'preact/hooks';
import { Zoomed } from '../../artwork/viewer/picture-stage.tsx';
import { SinglePictureFrame } from '../../artwork/viewer/single-picture-frame.tsx';
import { pushPage } from '../../ui/layers/layers.tsx';
import { LocalPicture } from '../../ui/pictures/local-picture.tsx';

interface OriginalPictureProps {
  /** What there is of it at once. */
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
    // What can't be read any more shows as it did before.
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
