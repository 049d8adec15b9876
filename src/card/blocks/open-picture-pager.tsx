import { pushPage } from '../../ui/layers/layers.tsx';
import { lazyView } from '../../ui/pages/lazy-view.tsx';

const PicturePager = lazyView(() =>
  import('./picture-pager.tsx').then((module) => module.FullscreenImagePager),
);

/** Shows a card's pictures as large as the screen, one at a time. */
export function openPicturePager(pictures: readonly (readonly string[])[], start: number): void {
  void pushPage((close) => <PicturePager pictures={pictures} start={start} onClose={() => close()} />);
}
