/*
 * Shows an article's cover with rounded corners, over a ground that stands in as long as there is
 * no picture.
 */
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { MediaImageView } from '../../ui/pictures/images.tsx';
import css from './article-cover.module.css';

interface ArticleCoverProps {
  readonly link: string;
  readonly radius: number;
  /** Shows an icon where there is no cover. */
  readonly hasIcon?: boolean;
}

/** An article's picture. Fills its parent. */
export function ArticleCoverThumb({ link, radius, hasIcon }: ArticleCoverProps) {
  // Handed over as the placeholder, so the image view decides when it shows. Without `hasIcon` it
  // is just the bare ground.
  const ground = (
    <span class={css.ground}>
      {hasIcon && <PathIcon commands={icons.article} size={40} strokeWidth={1.5} />}
    </span>
  );
  return (
    <span class={css.cover} style={{ borderRadius: `${radius}px` }}>
      <MediaImageView link={link} width="100%" height="100%" placeholder={ground} />
    </span>
  );
}
