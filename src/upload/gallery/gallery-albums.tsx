/*
 * Lists the gallery's albums as rows with a cover, a name and a count, and marks the current one.
 * Everything shown comes from the picker's state, and a tap hands the album back to it through
 * `openAlbum`. The rows keep no state of their own, so the mark moves when the state's current
 * album changes.
 */
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { icons, PathIcon } from '../../ui/look/icons.tsx';
import { ScrollArea } from '../../ui/pages/scroll-area.tsx';
import type { GalleryAlbum } from './gallery-access.ts';
import css from './gallery-albums.module.css';
import type { GalleryPickerState } from './gallery-picker-state.ts';
import { GalleryThumbnail, screenPixels } from './gallery-thumbnail.tsx';

interface AlbumsProps {
  readonly state: GalleryPickerState;
}

/** The list of albums, shown over the photos. */
export function GalleryAlbumPanel({ state }: AlbumsProps) {
  return (
    <div class={css.panel} data-testid="gallery-album-panel">
      <ScrollArea testId="gallery-album-list">
        {state.albums.value.map((album) => (
          <AlbumRow key={album.id} state={state} album={album} />
        ))}
      </ScrollArea>
    </div>
  );
}

function AlbumRow({ state, album }: AlbumsProps & { readonly album: GalleryAlbum }) {
  const { id, cover, count } = album;
  // Compares ids and not objects, since a new listing creates new album objects for the same
  // folders. Without a current album no row is marked.
  const isCurrent = state.current.value?.id === id;
  // Used twice: in place of the cover of an empty album, and as the thumbnail's fallback.
  const outline = <PathIcon commands={icons.image} />;
  return (
    <Pressable class={css.row!} isOn={isCurrent} onTap={() => state.openAlbum(album)}>
      <span class={css.cover} data-testid={`gallery-album-cover-${id}`}>
        {cover ? (
          <GalleryThumbnail
            thumbnails={state.thumbnails}
            path={cover}
            size={screenPixels(68, 240, 720)}
            fallback={outline}
          />
        ) : (
          outline
        )}
      </span>
      <span class={css.texts}>
        <span class={`${css.name} ${isCurrent ? css.current : ''}`} data-testid={`gallery-album-name-${id}`}>
          {state.labelOf(album)}
        </span>
        <span class={css.count} data-testid={`gallery-album-count-${id}`}>
          {count}
        </span>
      </span>
      {isCurrent && (
        <span class={css.mark}>
          <PathIcon commands={icons.check} size={22} />
        </span>
      )}
    </Pressable>
  );
}
