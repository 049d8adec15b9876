import { render } from 'preact';
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { showView } from '../../ui/test-view.ts';
import type { JsonObject } from '../../values/json.ts';
import { TagAddPolicy } from './tag-add-policy.ts';
import { TagPickerField } from './tag-picker-field.tsx';
import { TagSelection } from './tag-selection.ts';
import { testTags, testTree } from './test-tags.ts';

/**
 * Allows adding in the family 角色 alone, so the levels below root 1 get no chip for it.
 */
const policy = new TagAddPolicy({ enabled: true, roots: ['角色'], permission_level: 1 });
const seen = (testId: string) => page.getByTestId(testId);

/** A picker whose owner does what a tap asks for. */
function openPicker(ids: number[], { more = [] as JsonObject[] } = {}) {
  // The selection is filled against this tree, and taps are judged by it too.
  const tree = testTree([...testTags, ...more]);
  const selection = new TagSelection();
  selection.replace(tree, ids);
  // Refuses the name 坏 and accepts the others, so a test can see the form both stay and close.
  const onCreate = vi.fn(async (_parentId: number, name: string) => ({ ok: name !== '坏', message: '不行' }));
  const props = {
    tree,
    selection,
    policy,
    // Uses the tree from the start: tags that come through `add` are drawn, but tapping them would
    // choose nothing.
    onToggle: (id: number) => selection.toggle(tree, id),
    onCreate,
    autoMarked: new Set([211, 212]),
    warningMarked: new Set([212]),
  };
  const drawWith = (tags: readonly JsonObject[]) => (
    <TagPickerField {...props} tree={testTree([...tags])} trailing={<p>水印</p>} />
  );
  // The place is kept because drawing into it again updates the standing picker with its state,
  // where a new place would begin a new one.
  const place = showView(drawWith([...testTags, ...more]));
  /** Draws the picker again with these tags added to the catalogue. */
  const add = (tags: readonly JsonObject[]) => render(drawWith([...testTags, ...more, ...tags]), place);
  return { selection, onCreate, add };
}

// Tag 11 still has 111 below it, so choosing 11 does not yet satisfy the required family; 111
// does.
test('a choice opens the level below it; what must be chosen says so until a last tag is', async () => {
  openPicker([]);
  await expect.element(seen('edit-required-1')).toBeVisible();
  await seen('edit-tag-11').click();
  await expect.element(seen('edit-required-1')).toBeVisible();
  await seen('edit-tag-111').click();
  await expect.element(seen('edit-required-1')).not.toBeInTheDocument();
  // A last tag has nothing below it, unless one may be added there.
  expect(seen('edit-root-1').element().querySelectorAll('[data-testid^="edit-tag-add"]')).toHaveLength(0);
  // In this family adding is allowed at any depth, so even 211, which has no children, opens a
  // level that holds the chip for adding.
  await seen('edit-tag-21').click();
  await seen('edit-tag-211').click();
  await expect.element(seen('edit-tag-add-211')).toBeVisible();
});

// Tag 212 is in both sets and shows the warning. After the tap it is still in them, but its mark
// goes because it is no longer chosen.
test('only chosen tags carry the marks of what the service has recognised', async () => {
  openPicker([211, 212]);
  await expect.element(seen('edit-tag-mark-211')).toHaveTextContent('自动');
  await expect.element(seen('edit-tag-mark-212')).toHaveTextContent('!');
  await seen('edit-tag-212').click();
  await expect.element(seen('edit-tag-mark-212')).not.toBeInTheDocument();
});

// The second number counts families, not tags: a folded root counts when something below it is
// chosen or when it is required. What trails the sections stays hidden until the fold is opened.
test('folded families wait behind a line that counts what is chosen in them', async () => {
  openPicker([31]);
  await expect.element(seen('edit-fold-toggle')).toHaveTextContent('更多选项（1）已选 1');
  expect(page.getByText('水印').query()).toBeNull();
  await seen('edit-fold-toggle').click();
  await expect.element(seen('edit-tag-31')).toHaveAttribute('aria-pressed', 'true');
  await expect.element(page.getByText('水印')).toBeVisible();
});

test('tags that are added while the picker stands have nothing in it come in anew', async () => {
  const { add } = openPicker([]);
  // The trailing text must be in sight first, and with a folded family that takes an open fold.
  await seen('edit-fold-toggle').click();
  const trailing = page.getByText('水印');
  await expect.element(trailing).toBeVisible();
  const before = trailing.element();
  // Twelve more children would mean two more drawing steps for root 1 if the steps were counted
  // again.
  add(
    Array.from({ length: 12 }, (_, index) => ({
      tag_id: 500 + index,
      parent_tag_id: 1,
      name_zh: `新${index}`,
    })),
  );
  await expect.element(seen('edit-tag-511')).toBeVisible();
  // Drawing in steps takes the trailing text away for a while, so the same element still standing
  // shows that the picker did not start over.
  expect(before.isConnected).toBe(true);
});

// Follows one filter text from the search into the form: it finds a tag beyond the first portion,
// then becomes the suggested name.
test('beyond 30 tags are found by typing; what is found nowhere begins a new one', async () => {
  const row = (index: number) => ({ tag_id: 1000 + index, parent_tag_id: 21, name_zh: `角色${index}` });
  const { onCreate } = openPicker([211, 221], {
    more: Array.from({ length: 400 }, (_, index) => row(index)),
  });
  // The first level has too few tags for a filter; the field comes with more than 30.
  expect(seen('edit-tag-filter-2').query()).toBeNull();
  await seen('edit-tag-22').click();
  await seen('edit-tag-21').click();
  // Tags further down are not drawn yet, but the filter finds them.
  expect(seen('edit-tag-1399').query()).toBeNull();
  await seen('edit-tag-filter-21').fill(' 角色399 ');
  await expect.element(seen('edit-tag-1399')).toBeVisible();
  // 211 does not match the text but is chosen, so it stays; 212 is neither and goes.
  await expect.element(seen('edit-tag-211')).toBeVisible();
  expect(seen('edit-tag-212').query()).toBeNull();

  await seen('edit-tag-add-2').click();
  await expect.element(seen('tag-add-form-2')).toBeVisible();
  // The picker remembers one form parent, so opening the form below 21 closes the one below 2.
  await seen('edit-tag-add-21').click();
  await expect.element(seen('tag-add-form-2')).not.toBeInTheDocument();
  await expect.element(seen('tag-add-name-21')).toHaveValue('角色399');
  await expect.element(seen('tag-add-name-21')).toHaveFocus();
  // The refused name leaves the form open with the message, and the next name can be sent from the
  // same field.
  await seen('tag-add-name-21').fill('坏');
  await seen('tag-add-submit-21').click();
  await expect.element(seen('tag-add-status-21')).toHaveTextContent('不行');
  await seen('tag-add-name-21').fill('红孩儿');
  await userEvent.keyboard('{Enter}');
  await expect.element(seen('tag-add-form-21')).not.toBeInTheDocument();
  // The parent id comes first, and each attempt reached the owner once.
  expect(onCreate.mock.calls).toEqual([
    [21, '坏'],
    [21, '红孩儿'],
  ]);
});
