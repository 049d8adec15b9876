/*
 * Renders the same two blocks once on a cover page and once on an ordinary one, and compares the
 * text that comes out.
 */
import { expect, test } from 'vitest';
import { AppScopeContext } from '../../../app-scope.ts';
import { testApp } from '../../../test-app.ts';
import { showView } from '../../../ui/test-view.ts';
import { CardPage } from '../../model/card-block.ts';
import { CardView } from '../../model/card-view.ts';
import { JournalPage } from './journal-page.tsx';

test('of its blocks the page about the owner shows links alone, as stickers', async () => {
  const { app } = await testApp();
  const card = new CardView({
    layout: { key: 'journal' },
    owner: { display_name: '青团子' },
    blocks: [
      { id: 1, type: 'link', config: { label: '今年花期表' } },
      { id: 2, type: 'copy_text', config: { label: '客片群号', text: '7788' } },
    ],
  });
  // The items name their blocks by string ids although the blocks carry numbers, so '2' has to
  // find block 2.
  const items = [{ id: '1' }, { id: '2' }];
  const shown = (role: string) =>
    showView(
      <AppScopeContext.Provider value={app}>
        <JournalPage card={card} page={new CardPage({ role, items })} number={1} count={2} />
      </AppScopeContext.Provider>,
    ).textContent;
  expect(shown('cover')).toContain('今年花期表');
  expect(shown('cover')).not.toContain('客片群号');
  // The ordinary page does show the copy text. This proves that the block was found, and that its
  // absence above comes from the cover role.
  expect(shown('')).toContain('客片群号');
});
