/*
 * Checks the editor's looks state against a simulated service, and the reading and writing of
 * gradients on their own. The simulated service records what it is sent and refuses looks for
 * members as long as the account has no membership. Tests can therefore compare what the user sees
 * at once with what was sent, and in which order.
 */
import { expect, test, vi } from 'vitest';
import type { JsonObject } from '../../../values/json.ts';
import { openService } from '../test-card.ts';
import { gradientChange, readGradient } from './gradient.ts';
import { LooksEditorState } from './looks-editor-state.ts';

/**
 * Only `ticket` is marked for members, so `classic` stands for a layout that anybody can save.
 */
const options = {
  ok: true,
  layouts: [{ key: 'classic' }, { key: 'ticket', member: true }],
  themes: [{ id: 'night', dark: true }],
};

/** The design sheet of a user who may become a member while it is open, by `account.isMember`. */
async function openDesign({ isMember }: { isMember: boolean }) {
  // An object rather than a plain boolean: the handler reads it on each request, so a test can
  // turn the user into a member halfway through.
  const account = { isMember };
  const sent: unknown[] = [];
  const film = new File(['film'], 'a.mp4');
  const service = await openService(({ method, url, json, body }) => {
    const { pathname: path } = url;
    if (path.endsWith('/layouts')) return { json: options };
    if (method === 'GET' && path.endsWith('/creator/page')) {
      const page = { layout: 'classic' };
      return { json: { ok: true, member_allowed: account.isMember, page, looks: {}, blocks: [] } };
    }
    if (method === 'GET') return undefined;
    // Recorded before the refusal below, so refused requests are listed too. An upload is noted as
    // `film`, or as `false` if its body is empty.
    sent.push(path.endsWith('/video') ? (body as Blob).size > 0 && 'film' : json);
    const { layout, motion_bg } = (json ?? {}) as JsonObject;
    if (!account.isMember && (layout === 'ticket' || motion_bg)) {
      return { status: 403, json: { ok: false, code: 'membership_required', message: '会员' } };
    }
    return { json: { ok: true } };
  });
  service.app.deps.pickFiles = vi.fn(async () => [film]);
  const editor = await service.open();
  const design = new LooksEditorState(editor, service.app);
  // `isMemberOnlyChange` looks up layouts in this reply; without it `ticket` would not be
  // recognised as a layout for members.
  await design.load();
  return { ...service, account, sent, editor, design };
}

test('looks for members are tried on, and saved with their film once somebody has joined', async () => {
  const { design, sent, account, recovered, app } = await openDesign({ isMember: false });
  design.chooseLayout('ticket');
  await design.pickAndUploadVideo('background');
  // Replaces the film as the chosen motion, but the draft keeps the file. The next call therefore
  // finds it and needn't ask again, which is why `pickFiles` runs only once.
  await design.applyLooksChange({ motion_bg: 'flow' });
  await design.pickAndUploadVideo('background');
  expect(app.deps.pickFiles).toHaveBeenCalledOnce();
  expect([design.layout.value, design.looks.value.motion_bg, sent]).toEqual(['ticket', 'video', []]);
  // Saving doesn't check the membership itself: the service refuses, and the draft survives for
  // another attempt.
  await design.saveDraft();
  expect(recovered.map(({ code }) => code)).toEqual(['membership_required']);
  expect(design.draft.hasMemberLooks.value).toBe(true);
  account.isMember = true;
  // The refused attempt has left its requests in the list.
  sent.length = 0;
  await design.saveDraft();
  // The film must arrive before the look that uses it. `background_follow` is added because the
  // draft contains a layout.
  expect(sent).toEqual(['film', { layout: 'ticket', motion_bg: 'video', background_follow: true }]);
  expect(design.draft.hasMemberLooks.value).toBe(false);
});

// A duration alone is free here because the card has no photo or film intro; together with one of
// those it would be for members.
test.each([
  [{ layout: 'ticket' }, true],
  [{ layout: 'classic' }, false],
  [{ motion_bg: 'flow' }, true],
  [{ motion_bg: '' }, false],
  [{ intro_duration: 2 }, false],
  [{ intro_type: 'photo', intro_image_id: '4' }, true],
  [{ show_brand: false }, true],
  [{ show_brand: true }, false],
])('for members alone: %j %s', async (change, isForMembers) => {
  const { design } = await openDesign({ isMember: false });
  expect(design.isMemberOnlyChange(change)).toBe(isForMembers);
});

test('two quick choices end with the last one, and show at once', async () => {
  const { design, sent } = await openDesign({ isMember: true });
  // Not awaited, so both changes are on their way at the same time. They are overlaid in the order
  // they were made, and `stars` covers `flow`.
  const first = design.applyLooksChange({ motion_bg: 'flow' });
  const second = design.applyLooksChange({ motion_bg: 'stars' });
  expect(design.looks.value.motion_bg).toBe('stars');
  await Promise.all([first, second]);
  expect(sent).toEqual([{ motion_bg: 'flow' }, { motion_bg: 'stars' }]);
});

// Angles snap to eighths and wrap into 0 to 315. A text that is no colour, such as `url(x)`, is
// kept as it is: reading doesn't judge colours.
test.each([
  [{}, 180, ['#EEF2FF', '#FDF2F8']],
  [{ angle: 100, stops: [{ color: '#000000' }] }, 90, ['#000000']],
  [{ angle: -45, stops: [{ color: 'url(x)' }, { color: '#111111' }] }, 315, ['url(x)', '#111111']],
  [{ angle: 360 }, 0, ['#EEF2FF', '#FDF2F8']],
])('a gradient of %j', (gradient, angle, colours) => {
  expect(readGradient({ background: { gradient } })).toEqual({ angle, colours });
});

test('the colours of a gradient stand at even distances', () => {
  // With three colours the middle one stands at 1 * 100 / 2 = 50.
  const change = gradientChange({ angle: 45, colours: ['#000000', '#111111', '#222222'] });
  expect(JSON.stringify(change)).toContain(
    '"pos":0},{"color":"#111111","pos":50},{"color":"#222222","pos":100}',
  );
});
