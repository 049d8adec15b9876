import { type Tag, tagLine } from '../catalog/tags.ts';
import type { Json } from '../core/area.ts';
import { pictureUrl } from '../samples/pictures.ts';
import type { Work } from '../works/work.ts';

/** Tag families that usually agree in all pictures of a post. */
const sharedRoots = ['角色', '场景', '服装'];

const leavesOf = (tags: readonly Tag[], work: Work, root: string): string[] =>
  work.tags
    .map((id) => tagLine(tags, id))
    .filter((line) => line[0]?.name_zh === root)
    .map((line) => line.at(-1)!.name_zh)
    .sort();

/** The works whose tags differ from those of the majority; all of them when there is no majority. */
function oddOnes(tags: readonly Tag[], works: readonly Work[], root: string): Set<Work> {
  const choices = works.map((work) => leavesOf(tags, work, root).join('\n'));
  if (new Set(choices).size < 2) return new Set();
  const isUsual = (choice: string) => choices.filter((one) => one === choice).length * 2 > works.length;
  return new Set(works.filter((_, index) => !isUsual(choices[index]!)));
}

/** Checks whether the tags of a post's works agree, and lists them. */
export function checkTags(tags: readonly Tag[], works: readonly Work[]): Json {
  const odd = sharedRoots.map((root) => [root, oddOnes(tags, works, root)] as const);
  const flagged = works.flatMap((work) => {
    const diffs = odd
      .filter(([, ones]) => ones.has(work))
      .map(([root]) => ({ root, leaves: leavesOf(tags, work, root) }))
      .map(({ root, leaves }) => ({ root, leaves: leaves.length > 0 ? leaves : ['未选择'] }));
    return diffs.length > 0
      ? [{ image_id: work.id, thumb_url: pictureUrl(work.picture.id, 'thumb'), diffs }]
      : [];
  });
  const images = works.map((work) => ({
    thumb_url: pictureUrl(work.picture.id, 'thumb'),
    tags: work.tags
      .map((id) => tagLine(tags, id))
      .filter((line) => line.length > 1)
      .map((line) => ({
        root: line[0]!.name_zh,
        leaf: line.at(-1)!.name_zh,
        folded: line[0]!.fold === true,
      })),
  }));
  return { consistent: flagged.length === 0, flagged, images };
}
