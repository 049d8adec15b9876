/*
 * Runs both article states against scripted replies of the service, from the request to the texts
 * a reader would see. The first test follows one list through success, failure and its end; the
 * second checks the reasons for a single article that can't be read.
 */
import { expect, test, vi } from 'vitest';
import type { TestService } from '../../platform/test-dependencies.ts';
import { testApp } from '../../test-app.ts';
import { ArticlePageState } from './article-page-state.ts';
import { ArticlesListState } from './articles-list-state.ts';

/**
 * Vitest moves `vi.mock` above the imports, so the array its factory uses must be hoisted as well.
 */
const said = vi.hoisted(() => [] as string[]);
vi.mock('../../ui/layers/messages.tsx', () => ({ showSnackMessage: (text: string) => void said.push(text) }));

test('the list goes on after a failure, and shows an article once that new ones have moved on', async () => {
  // The first reply names no page, so the requested page 1 counts and page 2 comes next. The text
  // 'none' is no object and is dropped, which leaves two items.
  const replies: ReturnType<TestService>[] = [
    { json: { items: [{ id: 5 }, 'none', { title: 'no id' }], has_more: true } },
    { status: 500, json: { ok: false, message: '忙' } },
    { json: { items: [{ id: 5 }, { id: 4 }, { title: 'no id' }], page: 2, has_more: false } },
  ];
  const { app, phone } = await testApp(() => replies.shift()!);
  const list = new ArticlesListState(app);
  await list.load();
  // Two taps at once make one request and one message, and the two articles already held stay.
  await Promise.all([list.showMore(), list.showMore()]);
  expect([list.items.value?.length, said]).toEqual([2, ['忙']]);
  await list.showMore();
  // The last reply said there is no more, so this call sends nothing and the requests end at '1',
  // '2', '2'.
  await list.showMore();
  expect(list.items.value?.map(({ id }) => id)).toEqual([5, undefined, 4, undefined]);
  expect(phone.requests.map(({ url }) => url.searchParams.get('page'))).toEqual(['1', '2', '2']);
});

// Each row holds a reply, the text to be shown and whether the article is gone. The last reply
// succeeds but holds no article object, which counts as a failure too.
test.each([
  [{ status: 404, json: { ok: false, message: 'Not found' } }, '这条资讯不存在或已撤下。', true],
  [{ status: 500, json: { ok: false, message: '忙' } }, '忙', false],
  [{ json: { article: 'none' } }, 'Tavlo 暂时无法访问，请稍后重试。', false],
])('an article that cannot be read says why: %j', async (reply, problem, isGone) => {
  const { app } = await testApp(() => reply);
  const article = new ArticlePageState(app, 3);
  await article.load();
  // A gone article must offer no retry, the other failures must.
  expect([article.reply.value, article.loadError.value, !article.retry.value]).toEqual([
    undefined,
    problem,
    isGone,
  ]);
});
