/*
 * Lays pictures out in rows of equal cells and decides what a tap on each does. A works_wall reads
 * 'works' and leads to the route of the tapped item; other types read 'images' and open the pager
 * at the tapped picture. The range from and to counts rows, not pictures, and the pager still gets
 * the pictures of the whole block.
 */
import type { ComponentChildren, CSSProperties } from 'preact';
import { useAppScope } from '../../app-scope.ts';
import { Pressable } from '../../ui/inputs/buttons.tsx';
import { type JsonObject, jsonDoubleOrNull, textOrEmpty } from '../../values/json.ts';
import { type CardBlockProps, itemsInRange } from './block-parts.tsx';
import { CardPicture, cornerRadiusOf, countOf, inRows } from './card-picture.tsx';
import { openPicturePager } from './open-picture-pager.tsx';
import css from './pictures.module.css';

/** Pictures in rows: the owner's works, or others that open in full size. */
export function ImageGrid({ card, block, from, to }: CardBlockProps) {
  const app = useAppScope();
  const isWall = block.type === 'works_wall';
  const items = block.configList(isWall ? 'works' : 'images');
  if (items.length === 0) return null;
  // A number of columns set by the theme goes before the block's own.
  const columns = card.theme.gridColumns ?? (isWall ? 4 : countOf(block.config, 'columns', 3));
  // Whole pixels, never below 0: 5.7 becomes 5, and a gap of 0 stays 0 because only a missing one
  // becomes 4.
  const gap = Math.max(Math.trunc(jsonDoubleOrNull(block.config.gap) ?? 4), 0);
  // A full row has one gap fewer than it has columns: 3 columns with a gap of 4 leave (100% - 8px)
  // / 3 for each cell. A short last row keeps that width.
  const cell = {
    width: `calc((100% - ${(columns - 1) * gap}px) / ${columns})`,
    borderRadius: `${cornerRadiusOf(block) / 2}px`,
  };
  const tapOn = (item: JsonObject) => {
    // The position is found by object identity, so the item must come from this same list. Each
    // item keeps its entry in the pager's list, even one without files, or the start index would
    // point to another picture.
    if (!isWall) return () => openPicturePager(items.map(filesOf), items.indexOf(item));
    const path = textOrEmpty(item.href);
    // Without a path that begins with '/', the work gets no handler, and Cell draws it as
    // something that can't be pressed.
    return path.startsWith('/') ? () => app.openRoute(path) : undefined;
  };
  const labelOf = (item: JsonObject) => {
    // "这张图已不可用" stands in the picture's place, and is label enough.
    if (item.unavailable === true) return undefined;
    return isWall ? '查看作品' : '查看大图';
  };
  return (
    <>
      {itemsInRange({ from, to }, inRows(items, columns)).map((row, index) => (
        <div key={index} class={css.gridRow} style={{ gap: `${gap}px`, marginBottom: `${gap}px` }}>
          {row.map((item, place) => (
            <Cell key={place} style={cell} label={labelOf(item)} onTap={tapOn(item)}>
              <CardPicture
                link={isWall ? textOrEmpty(item.thumb_url) : imageOf(item)}
                isUnavailable={item.unavailable === true}
              />
            </Cell>
          ))}
        </div>
      ))}
    </>
  );
}

const imageOf = (item: JsonObject): string => textOrEmpty(item.image_url);

/** The addresses of the picture in the grid and of its larger file, if the service has one. */
const filesOf = (item: JsonObject): string[] =>
  [...new Set([imageOf(item), textOrEmpty(item.large_url)])].filter(Boolean);

interface CellProps {
  readonly style: CSSProperties;
  readonly label: string | undefined;
  readonly onTap: (() => void) | undefined;
  readonly children: ComponentChildren;
}

function Cell({ style, label, onTap, children }: CellProps) {
  if (!onTap) {
    return (
      <span class={css.cell} style={style}>
        {children}
      </span>
    );
  }
  return (
    <Pressable class={css.cell!} style={style} label={label} onTap={onTap}>
      {children}
    </Pressable>
  );
}
