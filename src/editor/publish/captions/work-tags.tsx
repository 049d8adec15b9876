/*
 * Lists the chosen works with their thumbnails and tags, as the last tag check returned them.
 */
import { MediaImageView } from '../../../ui/pictures/images.tsx';
import { asJsonMapList, type JsonObject, textOrEmpty } from '../../../values/json.ts';
import { TextHeading } from './text-section.tsx';
import css from './work-tags.module.css';

/**
 * Leaves out folded tags; one without that flag is kept. Two tags then read 'root · leaf，root ·
 * leaf'. A work without tags gives an empty string, so its line shows just the number.
 */
const tagsText = ({ tags }: JsonObject): string =>
  asJsonMapList(tags)
    .filter(({ folded }) => folded !== true)
    .map(({ root, leaf }) => `${textOrEmpty(root)} · ${textOrEmpty(leaf)}`)
    .join('，');

/** The tags of the chosen works, from which the text is written. */
export function WorkTags({ check }: { check: JsonObject }) {
  return (
    <div class={css.tags} data-testid="pc-tags">
      <TextHeading title="所选作品的 Tag" />
      <ol class={css.list}>
        {asJsonMapList(check.images).map((image, index) => (
          <li key={index} class={css.work}>
            <span class={css.thumb}>
              <MediaImageView link={textOrEmpty(image.thumb_url)} width={40} height={40} />
            </span>
            {`${index + 1}. ${tagsText(image)}`}
          </li>
        ))}
      </ol>
    </div>
  );
}
