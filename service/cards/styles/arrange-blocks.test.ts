/*
 * Checks how arrange orders a card by a pattern, with both written as short strings of block
 * names. Each row gives a card, a pattern and the expected order as names again. Blocks taken from
 * the pattern are marked with a plus sign, which tells them from the card's own. The outcome is
 * then put through arrange a second time to show that the order is stable.
 */
import { expect, test } from 'vitest';
import { arrange } from './arrange-blocks.ts';

/** Blocks by their types in short; "#" begins a heading. */
const read = (card: string) =>
  card
    .split(' ')
    .filter(Boolean)
    .map((name, index) => ({
      block_id: index + 1,
      block_type: name.startsWith('#') ? 'section' : name.replace(/\d$/, ''),
      config: { name, ...(name === 'sign' && { display_mode: 'icon' }) },
      content: {},
      enabled: true,
      pictures: [],
    }));

/**
 * No isFrame is passed, so own blocks are never removed here, even when the pattern has no place
 * for them.
 */
const arranged = (card: string, pattern: string): string =>
  arrange(read(card), read(pattern), (block) => [
    { ...read('#')[0]!, block_type: block.block_type, config: { name: `+${block.config.name}` } },
  ])
    .map(({ config }) => config.name)
    .join(' ');

// In the row with faq the pattern has three places: text takes 0, the price group 2, while faq and
// the music group find none and get 3. Units without a heading go first, so text and faq stand
// above the price group.
test.each([
  ['headings keep what they stand over', '#价目 price #档期 days', 'days # price', '#档期 days #价目 price'],
  ['blocks without a heading get the one of the pattern', 'wall price', '# price # wall', '+# price +# wall'],
  [
    'what comes with the pattern stands under its heading',
    '#价目 price',
    '# price # wall',
    '#价目 price +# +wall',
  ],
  ['and not under that of others', '#客片 grid', '# grid wall', '#客片 grid +# +wall'],
  [
    'a group goes to the first place of its blocks',
    '#一 text #二 price wall',
    'wall # text # price',
    '#二 price wall #一 text',
  ],
  [
    'what the pattern lacks',
    'faq text #乐 music #价目 price',
    'text # price',
    'text faq #价目 price #乐 music',
  ],
  ['headings in a row', '#约拍 #价目 price #档期 days', 'days price', '#档期 days #约拍 #价目 price'],
  [
    'more of a kind than the pattern has',
    'text1 text2 #一 text3',
    '# text # price',
    '+# text1 text2 #一 text3 +# +price',
  ],
  [
    'what only makes room',
    'divider text #价目 price spacer',
    'spacer # price # text',
    'divider #价目 price spacer +# text',
  ],
])('%s', (_, card, pattern, result) => {
  expect(arranged(card, pattern)).toBe(result);
  // Arranging the result again changes nothing.
  expect(arranged(result.replaceAll('+', ''), pattern)).toBe(result.replaceAll('+', ''));
});
