import { useState } from 'preact/hooks';
import { useAppScope } from '../app-scope.ts';
import { ArtworkDetail } from './open-artwork.ts';
import { worksOf } from './work-store.ts';

/** The page of a work that was opened by a link: it has no neighbours to swipe to. */
export function LinkedArtwork({ imageId, onClose }: { imageId: string; onClose: () => void }) {
  const app = useAppScope();
  const [images] = useState(() => [worksOf(app.api).ofId(imageId)]);
  return <ArtworkDetail images={images} initialIndex={0} source="single" query={{}} onClose={onClose} />;
}
