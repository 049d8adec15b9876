/*
 * Pins down how the text of an agreement is cut into blocks, and how bold runs are told from plain
 * ones.
 */
import { expect, test } from 'vitest';
import { parseLegalText, splitBoldRuns } from './legal-text.ts';

const kindsAndTexts = (text: string) =>
  parseLegalText(text).map(({ kind, text: content, detail }) => [kind, content, detail]);

test('an agreement reads as headings, paragraphs and tables', () => {
  // "#总则" lacks the space after its mark and " ### " has one before it, so both are paragraphs.
  // The heading between the tables ends the first one, so the next line with "|" names columns
  // again.
  const text = [
    '# 总则 \r',
    '#总则',
    ' ### 不是标题',
    '',
    '| 项目 | 说明 |',
    '|---|:---:|',
    '| 账号 | 用于**登录** | 必需 |',
    '## 第二节',
    '| 权限 | 用途 |',
    '|---|---|',
    '| 相机 | 扫码 |',
  ].join('\n');
  expect(kindsAndTexts(text)).toEqual([
    ['title', '总则', ''],
    ['paragraph', '#总则', ''],
    ['paragraph', '### 不是标题', ''],
    ['subheading', '项目　说明', ''],
    ['row', '账号', '用于**登录**　必需'],
    ['heading', '第二节', ''],
    ['subheading', '权限　用途', ''],
    ['row', '相机', '扫码'],
  ]);
});

test('an unmatched mark makes the rest bold', () => {
  expect(splitBoldRuns('a **b** c **d').map((run) => [run.text, run.isBold])).toEqual([
    ['a ', false],
    ['b', true],
    [' c ', false],
    ['d', true],
  ]);
});
