/*
 * Makes the labels under which albums are listed. Albums are grouped by their base name, and where
 * several share one, a part of the folder path is added in brackets.
 */
import type { GalleryAlbum } from './gallery-access.ts';

const partsOf = (path: string): readonly string[] =>
  path
    .split(/[/\\]/)
    .map((part) => part.trim())
    .filter(Boolean);

const baseNameOf = ({ id, isAll, name }: GalleryAlbum): string =>
  isAll ? '最近项目' : name.trim() || partsOf(id).at(-1) || '其他';

/** The parent folder's name, which distinguishes albums of the same name. */
function shortLabelOf(album: GalleryAlbum): string {
  const parts = partsOf(album.id);
  // For the path `a/Trips` and the name `Trips` this is `a`; if the album is named differently
  // from its folder, it is the folder's own name.
  return (parts.at(-1) === baseNameOf(album) ? parts.at(-2) : parts.at(-1)) ?? '';
}

/** The albums' names by their ids, each different. */
export function galleryAlbumNames(albums: readonly GalleryAlbum[]): ReadonlyMap<string, string> {
  const names = new Map<string, string>();
  const groups = new Map<string, GalleryAlbum[]>();
  for (const album of albums)
    groups.set(baseNameOf(album), [...(groups.get(baseNameOf(album)) ?? []), album]);
  for (const [base, group] of groups) {
    const short = group.map(shortLabelOf);
    // `x/a/Trips` and `y/a/Trips` would both get `a`, so the whole group shows full paths instead.
    const tells = short.every(Boolean) && new Set(short).size === short.length;
    const taken = new Map<string, number>();
    for (const [index, album] of group.entries()) {
      const label = tells ? short[index] : partsOf(album.id).join('/');
      const name = group.length > 1 && label && !album.isAll ? `${base}（${label}）` : base;
      const times = (taken.get(name) ?? 0) + 1;
      taken.set(name, times);
      // Equal names within the group are numbered from the second one on.
      names.set(album.id, times > 1 ? `${name}（${times}）` : name);
    }
  }
  return names;
}
