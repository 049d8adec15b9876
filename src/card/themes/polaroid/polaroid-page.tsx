/*
 * Draws a page in one of two layouts, chosen by its role: the owner's scene, or a heading with the
 * page's parts below. In both, the footer is the last thing inside the scroll column.
 */
import { type CardPageProps, isCoverRole } from '../frame/card-page-props.ts';
import { PageFooter } from '../frame/page-footer.tsx';
import { PageHeading } from '../frame/page-heading.tsx';
import { partViews } from '../frame/page-parts.tsx';
import { ScrollColumn } from '../frame/scroll-column.tsx';
import { PolaroidOwner } from './polaroid-owner.tsx';
import css from './polaroid-page.module.css';

/** A wall of instant photos, then sheets of paper. Looks without pages of their own use it too. */
export function PolaroidPage(props: CardPageProps) {
  // PolaroidOwner draws the blocks of this page itself, so calling `partViews` here as well would
  // show them twice.
  if (isCoverRole(props)) {
    return (
      <div class={css.owner}>
        <ScrollColumn class={css.wall}>
          <PolaroidOwner {...props} />
          <PageFooter {...props} />
        </ScrollColumn>
      </div>
    );
  }
  return (
    <div class={css.sheet}>
      <ScrollColumn class={css.text}>
        <PageHeading {...props} size={28} />
        {partViews(props)}
        <PageFooter {...props} />
      </ScrollColumn>
    </div>
  );
}
