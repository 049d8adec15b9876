/*
 * Turns a card's style into one that needs no membership and lists, in Chinese, what had to go.
 * `freeStyle` copies the style and hands the copy to `replaceMemberLooks`, which changes the
 * object that it is given. Each step there writes its line before it overwrites the value that the
 * line quotes.
 */
import type { Json } from '../core/area.ts';
import { buttonPresets, cardLayouts, cardThemes, memberFonts } from './looks.ts';
import type { SavedCard } from './saved-card.ts';

/** How a card looks, without what stands on it. */
export type CardStyle = Pick<SavedCard, 'page' | 'looks'>;

/** Puts free looks in the place of those that only members may have, and names what it has replaced. */
export function replaceMemberLooks({ page, looks }: CardStyle): string[] {
  const replaced: string[] = [];
  const layout = cardLayouts.find(({ key }) => key === page.layout);
  if (layout?.member) {
    replaced.push(`版式：${layout.label}`);
    page.layout = 'classic';
  }
  const { kind, theme: id } = page.background;
  const theme = cardThemes.find((one) => one.id === id);
  // A background that follows its layout needs no check, because the layout is a free one by now:
  // a ticket's 'lilac' has become the 'dawn' of 'classic'.
  if (kind === 'image' || (kind === 'theme' && theme?.member)) {
    replaced.push(`背景：${kind === 'image' ? '图片' : theme?.label}`);
    page.background = { kind: 'follow', theme: '' };
    page.text_color = '';
  }
  const { fonts = {}, button_preset } = page.page_style as { fonts?: Json; button_preset?: string };
  // `Object.entries` has made its own list, so deleting a slot from the page's fonts doesn't
  // disturb the loop.
  for (const [slot, code] of Object.entries(fonts)) {
    if (!memberFonts.includes(String(code))) continue;
    replaced.push(`字体：${slot} ${code}`);
    delete fonts[slot];
  }
  const preset = buttonPresets.find(({ code }) => code === button_preset);
  if (preset?.member) {
    replaced.push(`按钮：${preset.label}`);
    page.page_style.button_preset = buttonPresets[0]?.code;
  }
  if (looks.motion_bg !== '') {
    replaced.push(`动态背景：${looks.motion_bg}`);
    looks.motion_bg = '';
  }
  if (looks.intro_type === 'photo' || looks.intro_type === 'video') {
    replaced.push(`开场动画：${looks.intro_type} ${looks.intro_image_id} ${looks.intro_duration}`);
    looks.intro_type = 'layout';
  }
  if (!looks.show_brand) {
    replaced.push('隐藏标识');
    looks.show_brand = true;
  }
  const { title, description } = page.share;
  if (title !== '' || description !== '') {
    replaced.push(`分享文案：${title} ${description}`);
    page.share = { title: '', description: '' };
  }
  return replaced;
}

/** The card's style as it is shown without a membership, and what that has replaced. */
export function freeStyle({ page, looks }: CardStyle): { style: CardStyle; replaced: readonly string[] } {
  // Without this deep copy the card that was passed in would itself lose its member looks.
  const style = structuredClone({ page, looks });
  return { replaced: replaceMemberLooks(style), style };
}
