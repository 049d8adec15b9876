/*
 * Lists the layouts and themes on offer and lets members put pictures or films behind or before
 * their cards. The upload handlers check membership first, then take in the file, and change the
 * card last, so a refusal on the way leaves the looks as they were.
 */
import { badRequest, type Call, get, type Json, post, type Route } from '../../core/area.ts';
import { textOf } from '../../core/values.ts';
import { cardLayouts, cardThemes, themeOf } from '../looks.ts';
import { type CardPicture, reviewOf } from '../saved-card.ts';
import type { CardDesk } from '../shown-card.ts';
import { membershipRequired } from './save-page.ts';
import type { Uploads } from './uploads.ts';

/** What a card can look like, and the files that belong to its looks. */
export function lookRoutes(desk: CardDesk, uploads: Uploads): Route[] {
  const { book, members, context } = desk;

  const admit = ({ userId }: Call, what: string) => {
    if (!members.isMember(userId)) throw membershipRequired(`${what}是会员外观，开通会员后才能使用。`);
  };

  const setBackground = (userId: number, picture: CardPicture): Json => {
    const { page } = book.of(userId);
    // The theme is worked out from the old background before it is replaced, so the one in effect
    // stays with the picture even if it came from the layout until now.
    page.background = { kind: 'image', theme: themeOf(page).id, picture };
    const isPending = reviewOf(picture, context.now().getTime()) === 'pending';
    return {
      review_pending: isPending,
      message: isPending ? '背景已提交审核，通过前只有你能看到。' : '',
    };
  };

  return [
    get('/api/app/v1/creator/layouts', () => ({
      layouts: cardLayouts.map(({ key, label, member }) => ({ key, label, member })),
      themes: cardThemes.map(({ layers, ...theme }) => ({ ...theme, background: { layers } })),
    })),
    post('/api/creator/background', async (call) => {
      admit(call, '图片背景');
      const { keep } = await uploads.pictures(call);
      return setBackground(call.userId, keep()[0]!);
    }),
    post('/api/creator/background/ref', async (call) => {
      admit(call, '图片背景');
      const picture = desk.ownWork(textOf(call.body.image_id), call.userId);
      // The work's file is read only to see that it can be: a failure ends the request before the
      // background changes.
      await desk.files.read(picture);
      return setBackground(call.userId, picture);
    }),
    post('/api/creator/looks/video', async (call) => {
      admit(call, '视频');
      const { slot } = call.body;
      // The slot is checked before the film is taken in, so a bad request costs no work on the
      // upload.
      if (slot !== 'intro' && slot !== 'background') throw badRequest('请求格式不正确。');
      const keep = await uploads.film(call);
      const { looks } = book.of(call.userId);
      const { film, poster } = keep();
      // An intro stores the film alone; a moving background also gets the poster.
      if (slot === 'intro') Object.assign(looks, { intro_type: 'video', intro_video_url: film });
      else Object.assign(looks, { motion_bg: 'video', motion_video_url: film, motion_poster_url: poster });
      return {};
    }),
  ];
}
