import type { CardPageProps } from './card-page-props.ts';
import css from './frame.module.css';
import { PageFooter } from './page-footer.tsx';
import { PageHeading } from './page-heading.tsx';
import { partViews } from './page-parts.tsx';
import { ScrollColumn } from './scroll-column.tsx';

/** A sheet of warm paper: the page of every look that has none of its own. */
export function DefaultPage(props: CardPageProps) {
  return (
    <div class={css.sheet}>
      <ScrollColumn class={css.sheetText}>
        <PageHeading {...props} size={28} />
        {partViews(props)}
        <PageFooter {...props} />
      </ScrollColumn>
    </div>
  );
}
