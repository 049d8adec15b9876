/*
 * Runs the order editor in a real browser against a fake service, and once the event editor too.
 * `showOrder` mounts the page in its scope and layer host, waits for the save button and returns
 * the list into which the bodies of POST requests are put. The tests then act by touch and
 * keyboard, and check that list, the focus, the locking and what is in view. Because the list and
 * the service object are shared with the handler, a test can watch or change them after mounting.
 */
import { expect, test } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { type AppScope, AppScopeContext } from '../../app-scope.ts';
import { testClient } from '../../net/test-client.ts';
import { deferred, type TestAnswer } from '../../platform/test-dependencies.ts';
import { LayerHost, pushPage } from '../../ui/layers/layers.tsx';
import { showView } from '../../ui/test-view.ts';
import type { JsonObject } from '../../values/json.ts';
import { EventEditorPage } from '../events/event-editor-page.tsx';
import { BookingEditorPage } from './order-editor-page.tsx';

/**
 * A chain of three levels linked by `parent_tag_id`: 角色 is the root, 西游记 lies below it, and 孙悟空 is
 * the character. The last also has a `name`, yet the page is expected to show its `name_zh`.
 */
const tags = [
  { tag_id: 1, name_zh: '角色' },
  { tag_id: 2, name_zh: '西游记', parent_tag_id: 1 },
  { tag_id: 3, name: 'Wukong', name_zh: '孙悟空', parent_tag_id: 2 },
];

/**
 * Without `answerSave` a POST gets the same answer as loading the order, so it succeeds at once. A
 * promise given here holds the save open until the test resolves it.
 */
interface Service {
  readonly booking: JsonObject;
  readonly answerSave?: Promise<TestAnswer>;
}

/** An order on a phone, a new one without its id; gives what it sends. */
async function showOrder(
  bookingId?: number,
  service: Service = { booking: { booking_id: 7 } },
  form = <BookingEditorPage bookingId={bookingId} />,
) {
  const sent: JsonObject[] = [];
  const { client, phone } = await testClient(({ method, url, json }) => {
    // The body is recorded before the answer is chosen, so a save that is still pending already
    // counts as sent.
    if (method === 'POST') sent.push(json as JsonObject);
    if (method === 'POST' && service.answerSave) return service.answerSave;
    if (url.pathname.endsWith('/clients')) return { json: { ok: true, clients: ['小白', '小满'] } };
    if (url.pathname.endsWith('/tags')) return { json: tags };
    // The booking is read anew at each request, so a test that replaces `service.booking` changes
    // what the next load finds.
    return { json: { ok: true, booking: service.booking } };
  });
  // The cast hides that only these three members exist; a component that reads another one from
  // the scope gets `undefined`.
  const app = { api: client, deps: phone.deps, openRoute: () => {} } as unknown as AppScope;
  const place = showView(
    <AppScopeContext.Provider value={app}>
      <LayerHost>
        <div style={{ display: 'flex', flexDirection: 'column', height: '100%' }}>{form}</div>
      </LayerHost>
    </AppScopeContext.Provider>,
  );
  // Pins the view to the window's edges, which gives the page a phone's fixed height. The checks
  // for what is in the viewport depend on it.
  place.style.cssText = 'position: fixed; inset: 0';
  // The pattern fits the save button of either editor, which appears only after loading.
  await expect.element(page.getByTestId(/^bk-(order|event)-save$/)).toBeVisible();
  return sent;
}

test('an order is filled in by touch, with an earlier client and a character from the tags', async () => {
  const sent = await showOrder();
  await userEvent.click(page.getByLabelText('CN'));
  await userEvent.keyboard('小');
  await userEvent.click(page.getByTestId('bk-cn-option-小满'));
  await expect.element(page.getByTestId('bk-cn-suggest')).not.toBeInTheDocument();

  await userEvent.click(page.getByTestId('bk-pick-character'));
  await userEvent.click(page.getByTestId('bk-character-2'));
  await userEvent.click(page.getByTestId('bk-character-3'));
  await expect.element(page.getByText('Tag：西游记 / 孙悟空')).toBeVisible();

  await userEvent.click(page.getByTestId('bk-status-3'));
  // This tap switches retouching off. The form then moves status 3 back to 2 and the entry for 3
  // goes, which is why 2 is sent below.
  await userEvent.click(page.getByText('需要修图'));
  await expect.element(page.getByTestId('bk-status-3')).not.toBeInTheDocument();

  await userEvent.click(page.getByTestId('bk-order-save'));
  await expect.poll(() => sent).toHaveLength(1);
  expect(sent[0]).toMatchObject({
    client_cn: '小满',
    character_tag_id: 3,
    character_text: '孙悟空',
    needs_retouch: false,
    status: 2,
  });
});

test('the keyboard leads from text to text, and an error shows beside the button', async () => {
  await showOrder();
  await userEvent.click(page.getByLabelText('总价（元）'));
  // The first Enter leads from the total to the deposit, which gets 二十, and the second to the
  // balance. The deposit is thus the one field that is no number.
  await userEvent.keyboard('100{Enter}二十{Enter}');
  await expect.element(page.getByLabelText('尾款（元）')).toHaveFocus();
  await userEvent.click(page.getByTestId('bk-order-save'));
  await expect.element(page.getByText('金额只能填数字。')).toBeInViewport();
  // Screen readers tell it at the field.
  await expect.element(page.getByLabelText('定金（元）')).toBeInvalid();
  await expect.element(page.getByLabelText('总价（元）')).toBeValid();
});

test.each([
  ['order', <BookingEditorPage />, ['粘贴识别', 'CN', '总价（元）']],
  ['event', <EventEditorPage />, ['标题', '备注']],
])(
  'nothing can be typed while a new %s is saved, and again once that has failed',
  async (kind, form, fields) => {
    const answer = deferred<TestAnswer>();
    const sent = await showOrder(undefined, { booking: {}, answerSave: answer.promise }, form);
    // Gives the labels whose input lies within an `inert` element: the full list means that all
    // are locked, an empty one that none is. The paste field stands outside the form's own `inert`
    // block, so it is listed to check that it locks as well.
    const locked = () => fields.filter((name) => page.getByLabelText(name).element().closest('[inert]'));
    await userEvent.fill(page.getByLabelText(fields[0]!), '春日祭');
    await userEvent.click(page.getByTestId(`bk-${kind}-save`));
    await expect.poll(() => sent).toHaveLength(1);
    expect(locked()).toEqual(fields);
    answer.resolve({ status: 400, json: { ok: false, message: '日期不正确。' } });
    await expect.poll(locked).toEqual([]);
  },
);

test('who comes back to an open order finds what was changed elsewhere, around what was typed', async () => {
  const service = { booking: { booking_id: 7, client_cn: '小白' } as JsonObject };
  await showOrder(7, service);
  await userEvent.fill(page.getByLabelText('备注'), '三号馆');
  // Covers the order with another page. Closing that page is what makes the editor fetch the order
  // again.
  void pushPage((close) => (
    <button type="button" onClick={() => close()}>
      返回订单
    </button>
  ));
  service.booking = { ...service.booking, client_cn: '小满' };
  await userEvent.click(page.getByText('返回订单'));
  await expect.element(page.getByLabelText('CN')).toHaveValue('小满');
  await expect.element(page.getByLabelText('备注')).toHaveValue('三号馆');
});

test('a refused field comes into view', async () => {
  await showOrder();
  await userEvent.fill(page.getByLabelText('张数'), '4-6');
  // The last section is drawn after the first frame.
  const note = page.getByLabelText('备注');
  await expect.element(note).toBeInTheDocument();
  // Scrolls to the last section so that the count is out of sight before saving; otherwise the
  // final check would pass without any scrolling by the page.
  note.element().scrollIntoView();
  await expect.element(page.getByLabelText('张数')).not.toBeInViewport();
  await userEvent.click(page.getByTestId('bk-order-save'));
  await expect.element(page.getByLabelText('张数')).toBeInViewport();
});
