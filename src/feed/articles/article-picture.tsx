import { useState } from 'preact/hooks';
import { useAppScope } from '../../app-scope.ts';
import { RemoteImage } from '../../ui/pictures/images.tsx';
import { NearViewportGate } from '../../ui/pictures/near-viewport-gate.tsx';
import css from './article-picture.module.css';

interface ArticlePictureProps {
  readonly link: string;
  readonly label?: string;
  /** Stands in a line of text. */
  readonly isInline?: boolean;
}

/**
 * A picture between or in the lines; none where the app may not load it. Its proportions are known once it
 * has loaded.
 */
export function ArticlePicture({ link, label, isInline }: ArticlePictureProps) {
  const { api } = useAppScope();
  const [ratio, setRatio] = useState<number>();
  const url = api.hosts.parseTrustedUrl(link);
  if (!url) return null;
  const measure = ({ target }: Event) => {
    const { naturalWidth, naturalHeight } = target as HTMLImageElement;
    setRatio(naturalWidth / naturalHeight);
  };
  return (
    <span class={isInline ? css.inLine : css.block} style={{ '--ratio': ratio }} onLoadCapture={measure}>
      <NearViewportGate>
        {(isNear) =>
          isNear && <RemoteImage url={url} width="100%" height="100%" fit="contain" label={label} />
        }
      </NearViewportGate>
    </span>
  );
}
