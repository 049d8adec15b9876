/*
 * Pins down what parseBookingText takes from a client's message and, just as much, what it must
 * leave open. Most tests are tables: a row holds a message and the expected reading, and the body
 * sends it through `parse`, which adds the tags, a fixed day as today and the days of an event.
 * The tables differ in how strictly they compare, so a new row belongs where its unlisted fields
 * are checked as intended. Amounts are expected in cents, except in the table of prices, which
 * counts in yuan.
 */
import { expect, test } from 'vitest';
import { tagsOf } from '../catalog/tags.ts';
import type { Store } from '../core/store.ts';
import { parseBookingText } from './parse-text.ts';

const tags = tagsOf({ section: (_: string, create: () => object) => create() } as unknown as Store);
/**
 * Words like 明天 depend on today, so it is fixed: 14 November 2026 is a Saturday. From there 下周六 is
 * 21 November, and 1.3 falls in 2027, as 3 January 2026 is already past.
 */
const parse = (text: string, eventDays: string[] = [], today = '2026-11-14') =>
  parseBookingText(text, today, tags, eventDays);

test('reads a whole message as people write it', () => {
  // The total is stated nowhere in the message: deposit and balance of 20 yuan each, 2000 cents,
  // add up to 4000. The empty `missing` shows that this sum counts as a known price.
  expect(parse('cn 小白 芙宁娜 单人 4张 11.23 10:30-10:50 定金20 尾款20')).toEqual({
    isRecognised: true,
    fields: {
      client_cn: '小白',
      character_text: '芙宁娜',
      people: 1,
      photo_count: 4,
      date: '2026-11-23',
      start_time: '10:30',
      end_time: '10:50',
      deposit: 2000,
      balance: 2000,
      price_total: 4000,
    },
    missing: [],
    notes: [],
  });
});

// Covers ways of writing the same thing: full-width digits, Chinese numerals, labels, and words
// for days. `people` is a code and not a head count, so 5人 is expected as 3.
test.each([
  [
    'CN：阿狸\n角色：嫦娥\n时间：１２月５日 下午2点半到4点\n价格：¥198',
    {
      client_cn: '阿狸',
      character_text: '嫦娥',
      date: '2026-12-05',
      start_time: '14:30',
      end_time: '16:00',
      price_total: 19800,
    },
  ],
  [
    '老师您好，明天能拍吗？两个人 300元 QQ 1234567',
    { date: '2026-11-15', people: 2, price_total: 30000, client_contact: 'QQ 1234567' },
  ],
  [
    'cn 糯米 明天下午两点半到四点 能便宜一点吗 40r',
    { date: '2026-11-15', start_time: '14:30', end_time: '16:00', price_total: 4000 },
  ],
  ['晚上十一点 单人1张 嫦娥 40r', { start_time: '23:00', character_text: '嫦娥', price_total: 4000 }],
  ['1.3 拍 封神演义的哪吒', { date: '2027-01-03', character_text: '哪吒' }],
  ['11.23 10:30-10:50,200元', { date: '2026-11-23', end_time: '10:50', price_total: 20_000 }],
  [
    '日期：11月28日\n时间：9:30\n人数：5人\n张数：9张\n时长：2小时',
    { date: '2026-11-28', start_time: '09:30', people: 3, photo_count: 9 },
  ],
  ['下周六 10:00', { date: '2026-11-21', start_time: '10:00' }],
  ['11.31 25:70', {}],
])('%s', (text, fields) => {
  // Compares the listed fields alone, so a row may pass over others that its message yields.
  expect(parse(text).fields).toMatchObject(fields);
  // An empty object matches anything, so a row that expects nothing needs this stricter check. It
  // holds for '11.31 25:70': November has no 31st day and a day has no 25th hour.
  if (Object.keys(fields).length === 0) expect(parse(text).fields).toEqual({});
});

// The last column tells whether the price must be listed as missing, which can be so even when an
// amount was read. A total of 100 with a deposit of 300 keeps both amounts but is doubtful, and so
// is 500 with 100 and 300, which make 400. A share is worked out from the total: 30% of 1280 yuan
// is 384, so 38,400 cents.
test.each([
  ['总价1,280 定金300 单人 4张', { price_total: 128_000, deposit: 30_000 }, false],
  ['单人 4张 总价1280 定金30%', { price_total: 128_000, deposit: 38_400 }, false],
  ['单人 4张 30%定金，尾款70%，400元', { price_total: 40_000, deposit: 12_000 }, false],
  ['单人 4张 定金30%', {}, true],
  ['单人 4张 198元 定金50（已付） 尾款未付', { price_total: 19_800, deposit: 5000 }, false],
  ['单人 4张 400元 定金已付100', { price_total: 40_000, deposit: 10_000 }, false],
  ['单人 4张 定金20，200元', { price_total: 20_000, deposit: 2000 }, false],
  ['单人 4张 总价100 定金300', { price_total: 10_000, deposit: 30_000 }, true],
  ['单人 4张 总价500 定金100 尾款300', { price_total: 50_000, deposit: 10_000, balance: 30_000 }, true],
  ['单人 4张 总价1000 200定金 800尾款', { price_total: 100_000, deposit: 20_000, balance: 80_000 }, false],
  ['单人 4张 20定金20尾款', { price_total: 4000, deposit: 2000, balance: 2000 }, false],
  ['单人 4张 128元定金20', { price_total: 12_800, deposit: 2000 }, false],
  ['单人 4张 200 定金 800 尾款', {}, true],
  ['单人 4张 定金200能退吗', {}, true],
  ['单人 4张 总价1280 预付300', { price_total: 128_000, deposit: 30_000 }, false],
])('%s: amounts are whole, no remark is a character, and doubts are marked', (text, money, isDoubtful) => {
  const { fields, missing } = parse(text);
  // Each message has 单人 and 4张, so those two are added here instead of in the rows. The comparison
  // is exact: a remark like 已付 that ended up in some text field would fail it.
  expect(fields).toEqual({ people: 1, photo_count: 4, ...money });
  expect(missing.includes('price_total')).toBe(isDoubtful);
  expect(missing).toContain('character');
});

test('takes no polite word for a character', () => {
  // Words are left over here, but there is no CN and no event, so parseBookingText doesn't treat
  // the message as a terse one, where a leftover word may be the character.
  expect(parse('老师您好 明天10:00 单人 4张 可以吗').missing).toContain('character');
});

test('says which character it can not tell from another', () => {
  // The name alone is kept as text, and the note tells the caller that it fits more than one
  // character.
  expect(parse('哪吒 4张')).toMatchObject({
    fields: { character_text: '哪吒' },
    notes: ['character_ambiguous'],
  });
  // Naming the work settles which 哪吒 is meant, and the path leads from the work down to the
  // character. Without a path the optional call gives undefined, which fails the comparison.
  expect(parse('西游记 哪吒').fields.character_path?.map(({ name }) => name)).toEqual([
    '西游记',
    '天庭',
    '哪吒',
  ]);
});

// With two event days, day2 picks the second. With a single one the message need not name a day:
// the date counts as known, though it is not filled into the fields. That ends as soon as the
// message names some other day.
test('a day of the event needs no year, and a single day no word', () => {
  const days = ['2027-02-27', '2027-02-28'];
  expect(parse('2.28 小青', days).fields.date).toBe('2027-02-28');
  expect(parse('day2 小青', days).fields.date).toBe('2027-02-28');
  expect(parse('小青', ['2026-12-05']).missing).not.toContain('date');
});

/**
 * A Saturday and Sunday three weeks after the today of the next table. They change what a message
 * means: 周日 is 24 January with this event and 3 January without it, and 10.20, which is no day of
 * the event, is read as the time 10:20.
 */
const weekend = ['2027-01-23', '2027-01-24'];

// Fields that are left out here must stay empty.
test.each<[string, Record<string, unknown>, string[]?]>([
  [
    '单人4-6张 3月7日晚7点 300元',
    { date: '2027-03-07', start_time: '19:00', price_total: 30_000, people: 1 },
  ],
  ['明天下午2点 拍2.5小时', { date: '2027-01-03', start_time: '14:00' }],
  ['拍2-3小时', {}],
  ['2-3个人', {}],
  ['3-5张', {}],
  ['7-10天出片', {}],
  ['明天下午2-4点', { date: '2027-01-03', start_time: '14:00', end_time: '16:00' }],
  ['明天10-12点', { date: '2027-01-03', start_time: '10:00', end_time: '12:00' }],
  ['九点半到十一点', { start_time: '09:30', end_time: '11:00' }],
  ['明晚8点', { date: '2027-01-03', start_time: '20:00' }],
  ['后天傍晚6点', { date: '2027-01-04', start_time: '18:00' }],
  ['明天晚上12点', { date: '2027-01-04', start_time: '00:00' }],
  ['下下周六', { date: '2027-01-16' }],
  ['周日 10:30-10:50', { date: '2027-01-24', start_time: '10:30', end_time: '10:50' }, weekend],
  ['价格300-500', {}],
  ['电话 138 0013 8000', { client_contact: '电话 138 0013 8000' }],
  ['微信号linxia99', { client_contact: '微信号linxia99' }],
  ['QQ 1234567 电话13800138000', { client_contact: 'QQ 1234567 电话13800138000' }],
  ['明天7点', { date: '2027-01-03' }],
  ['今天下午3点拍', { date: '2027-01-02', start_time: '15:00' }],
  ['中午11点半', { start_time: '11:30' }],
  ['7号或8号都可以', {}],
  ['下下个月3号', { date: '2027-03-03' }],
  ['3号下午2点 能不能往后推一周', { start_time: '14:00' }],
  ['今晚8点直播，想约1月13日', { date: '2027-01-13' }],
  ['林晚 下午3:15\n想约下周六', { date: '2027-01-09' }],
  ['下周六10.30可以吗', { date: '2027-01-09', start_time: '10:30' }],
  ['单人4张 10.20', { people: 1, photo_count: 4, start_time: '10:20' }, weekend],
  ['单人4张 1.30', { people: 1, photo_count: 4 }, weekend],
  [
    '单人4张 899元 14 点 30 分',
    { people: 1, photo_count: 4, price_total: 89_900, start_time: '14:30' },
    weekend,
  ],
  [
    '单人4张 128元 定金已付 1.23 14:00',
    { people: 1, photo_count: 4, price_total: 12_800, date: '2027-01-23', start_time: '14:00' },
  ],
  [
    '加您好友备注约拍了 1月23日下午2点 899元',
    { date: '2027-01-23', start_time: '14:00', price_total: 89_900 },
  ],
  ['不互勉 正常付费 899元', { coop: 1, price_total: 89_900 }],
  ['互勉还是收费', {}],
  ['底片30张 精修9张', { photo_count: 9 }],
  ['4张，算了要9张', {}],
  ['4张，再加2张', {}],
  ['发了你2张参考图', {}],
  ['一个人', { people: 1 }],
  ['一组单人一组和姐妹', {}],
  ['我是小红书上看到您的', {}],
  ['第一次拍cos 请多关照', {}],
  ['老师想拍cosplay 单人 4张 300元', { people: 1, photo_count: 4, price_total: 30_000 }],
  ['cosplay温迪', { character_text: '温迪' }],
  ['我出赵云 我对象出貂蝉', {}],
  ['cn八月 1月23日', { client_cn: '八月', date: '2027-01-23' }],
  ['西湖 1月23日 单人 4张', { date: '2027-01-23', people: 1, photo_count: 4 }, weekend],
  ['加急 1月23日 单人 4张', { date: '2027-01-23', people: 1, photo_count: 4 }],
  ['三套服装 精修', {}],
  ['之前订的1月15号两个人9张总价600取消了哈', {}],
  ['想约1月23号下午2点，周六那个取消', { date: '2027-01-23', start_time: '14:00' }],
  ['1月23号下午2点拍，如果下雨可以取消吗', { date: '2027-01-23', start_time: '14:00' }],
  ['出cos服一套 300元 假发另算50', {}],
  ['转让一套婚纱 600元', {}],
  ['周六出嫦娥 周日出哪吒', {}, weekend],
  ['我出雷震子 她出哪吒', {}],
  ['照片一共多少张？上次是九张', {}],
  [
    '想約1月23號週六下午兩點 張小雨 兩個人 訂金兩百塊',
    { date: '2027-01-23', start_time: '14:00', people: 2, deposit: 20_000 },
  ],
  ['周六人太多，周日上午10点 两个女生', { date: '2027-01-03', start_time: '10:00', people: 2 }],
  ['我们俩', { people: 2 }],
  ['一家三口 大概要九张', { people: 3, photo_count: 9 }],
  ['我是昨天约的cn青木', { client_cn: '青木' }],
  ['早上6点开始跟拍 到下午2点', { start_time: '06:00', end_time: '14:00' }],
  ['上午10:00开始，12:00结束', { start_time: '10:00', end_time: '12:00' }],
])('%s, pasted on Saturday 2 January', (text, fields, eventDays) => {
  // Rows without event days pass undefined, so `parse` falls back to none. Counting from 2
  // January, 明天晚上12点 is expected as 00:00 on the 4th, because that midnight closes the 3rd.
  const read = parse(text, eventDays, '2027-01-02');
  expect(read.fields).toEqual(fields);
  // What a row leaves out of these three must be reported as open. Other keys, such as client_cn,
  // may be listed as well. Rows here have no event or one of two days; with a single event day an
  // unnamed date would not be missing, and this check would fail.
  const open = ['date', 'start_time', 'price_total'].filter((key) => !(key in fields));
  expect(read.missing).toEqual(expect.arrayContaining(open));
});

// The columns are the message, its date and its start time; undefined means that the field must
// stay open. A delivery day doesn't compete with the day of the shoot, but 3月7日或3月8日 offers two
// and gives none. 3月7日(周六) contradicts itself, as 7 March 2027 is a Sunday, so the time alone is
// taken. In 下周六(16号) the number decides: 16 January, where 下周六 by itself is the 9th.
test.each<[string, string | undefined, string?]>([
  ['拍摄 3月7日 交片 3月20日', '2027-03-07'],
  ['3月20号要用图 想约3月7号', '2027-03-07'],
  ['下周六(16号)下午2点', '2027-01-16', '14:00'],
  ['27年3月7日能给我拍吗', '2027-03-07'],
  ['明年3月7日拍', '2028-03-07'],
  ['下个月3号 19:00', '2027-02-03', '19:00'],
  ['2027/1/2 14:05\n明天下午3点能拍吗', '2027-01-03', '15:00'],
  ['明天没空，后天上午10点', '2027-01-04', '10:00'],
  ['3月7日或3月8日拍', undefined],
  ['1月28号是除夕，27号能拍吗', undefined],
  ['如果1.9下雨 顺延到1.16', undefined],
  ['原来约的周日，想改成下周日', undefined],
  ['预产期3月7日，想2月初拍', undefined],
  ['1月10号以后都有空', undefined],
  ['一月二十一到二十三号之间挑一天', undefined],
  ['2月6号除夕前能拍完吗', undefined],
  ['1月18号那天我可能要上班', undefined],
  ['2月20号结婚，想提前一个月拍', undefined],
  ['原来11点 能不能晚20分钟', undefined],
  ['3月7日(周六) 14:00', undefined, '14:00'],
  ['周六晚7.30', undefined, '19:30'],
  ['3.7-3.8 全天', undefined],
  ['周六日都可以', undefined],
  ['周六下午三点半', undefined, '15:30'],
  ['12/24晚上7点', undefined, '19:00'],
  ['今天看到你的作品好喜欢', undefined],
  ['身高1.7 交片1月20日', undefined],
  ['明天3点', '2027-01-03'],
  ['请问下周六有空吗', '2027-01-09'],
  ['二十二号下午行不行', '2027-01-22'],
  ['1月23号周岁照可以约吗', '2027-01-23'],
  ['生日照想约1月23号', '2027-01-23'],
  ['1月22号拍不了了，改约1月23号', '2027-01-23'],
  ['修图1月20号要', undefined],
  ['那就周日吧', '2027-01-03'],
  ['明儿见', '2027-01-03'],
  ['约一月二十下午', '2027-01-20'],
  ['周六1.23几点', '2027-01-23'],
  ['想问一下下个月12号', '2027-02-12'],
  ['想问下下个月12号', undefined],
  ['要是下周六满了就下周日', undefined],
  ['下周六我朋友结婚，想约周日拍', '2027-01-03'],
  ['明天就定下来告诉你', undefined],
  ['1.23 ok吗', '2027-01-23'],
  ['1.23结婚', '2027-01-23'],
  ['明天下午2点化妆 4点开拍', '2027-01-03'],
])('%s: one meaning is taken, of several none', (text, date, start_time) => {
  const { fields, missing } = parse(text, [], '2027-01-02');
  expect([fields.date, fields.start_time]).toEqual([date, start_time]);
  // Checks both directions: a field that was read must not be called missing, and an open one must
  // be. This works because no event is passed, so an empty date is never excused.
  expect([missing.includes('date'), missing.includes('start_time')]).toEqual([!date, !start_time]);
});

/**
 * Keys are optional so that a row can leave out what must stay empty. A shoot that ends at
 * midnight is written as '24:00', which keeps its end later than a start of '23:00' on the same
 * date.
 */
type Reading = Partial<Record<'date' | 'start_time' | 'end_time' | 'price_total', unknown>>;

// Whole messages. Fields that are left out must be empty, and listed as missing.
test.each<[today: string, text: string, Reading]>([
  [
    '2027-05-12',
    '老师你好呀～😊\n想约周六下午三点半到五点的写真\n预算800\n一个人',
    { date: '2027-05-15', start_time: '15:30', end_time: '17:00', price_total: 80_000 },
  ],
  ['2027-05-12', '想问一下周日有空吗，预算大概是1000', { date: '2027-05-16', price_total: 100_000 }],
  ['2027-05-12', '想问下周日还有档期吗？费用3000左右', { price_total: 300_000 }],
  [
    '2027-05-12',
    '想问一下下周日下午 2 点拍到 4 点',
    { date: '2027-05-23', start_time: '14:00', end_time: '16:00' },
  ],
  [
    '2027-05-12',
    '小美 2027/5/10 21:30:12\n大后天下午两点可以吗',
    { date: '2027-05-13', start_time: '14:00' },
  ],
  ['2027-05-12', '2027/5/10 21:30\n明天可以吗\n2027/5/12 9:10\n老师在吗', {}],
  ['2027-05-12', '[昨天 21:05] 小美: 明天可以吗\n[今天 09:10] 小美: 老师在吗', {}],
  ['2027-05-12', '小美 21:30:12\n周日可以吗', { date: '2027-05-16' }],
  ['2027-05-12', '小美 5/11 22:15\n明天下午两点', { date: '2027-05-12', start_time: '14:00' }],
  ['2027-05-12', '小美 5/12 10:01\n后天下午3点', { date: '2027-05-14', start_time: '15:00' }],
  ['2027-05-12', '周六要上班，周日下午5点结束', { date: '2027-05-16' }],
  ['2027-05-12', '除了周六都可以', {}],
  ['2027-05-12', '6月6日考完试，之后都有空', {}],
  ['2027-05-12', '5月30号满月，想拍满月照', {}],
  ['2027-01-02', '农历1月8日拍全家福 上午10点', { start_time: '10:00' }],
  ['2027-01-02', '2月3日（腊月二十七号）拍全家福', { date: '2027-02-03' }],
  ['2027-01-02', '1.16/1.17都可以 一小时300元 拍两小时', {}],
  [
    '2026-12-28',
    '31号晚上11点到12点 跨年 共¥600',
    {
      date: '2026-12-31',
      start_time: '23:00',
      end_time: '24:00',
      price_total: 60_000,
    },
  ],
])('on %s: %s', (today, text, reading) => {
  // `today` is the day of pasting, while words for days count from the time stamp in the message,
  // if it has one. Pasted on 12 May, 明天 under a stamp of 5/11 is 12 May, and 大后天 under 5/10 is the
  // 13th.
  const { fields, missing } = parse(text, [], today);
  const { date, start_time, end_time, price_total } = fields;
  // toEqual treats an undefined property like an absent one, so a key that the row lacks must have
  // come out undefined. Only these four are compared; a message may also yield people or other
  // fields.
  expect({ date, start_time, end_time, price_total }).toEqual(reading);
  // end_time is not among these, since parseBookingText never lists it as missing.
  const open = ['date', 'start_time', 'price_total'].filter((key) => !(key in reading));
  expect(missing).toEqual(expect.arrayContaining(open));
});

// Prices are in yuan here, and a row without a number must leave the price open. A stated total
// wins over its parts: 路费50，妆造200，一共850 is 850. A price per person is not multiplied, so
// 300元一个人，我们两个人 gives none.
test.each<[string, number?]>([
  ['总价1200', 1200],
  ['预算：800元；人数：2', 800],
  ['报价1500可以', 1500],
  ['原价1200 活动价980', 980],
  ['路费50，妆造200，一共850', 850],
  ['拍2小时300元', 300],
  ['两个人一共600，每人300', 600],
  ['套餐699', 699],
  ['全家福888套餐', 888],
  ['总价三千五', 3500],
  ['一千零五十元', 1050],
  ['预算1.5k左右', 1500],
  ['费用就按你说的1500', 1500],
  ['下午3点 800行吗', 800],
  ['周日1000可以吗'],
  ['八百块一个人'],
  ['价位12.50一张'],
  ['一张底片15元'],
  ['399和699的套餐有什么区别'],
  ['预算1000以内'],
  ['300元一个人，我们两个人'],
  ['每小时300元'],
  ['预算人均800'],
  ['¥1,500～2,000'],
  ['300元或500元'],
  ['总价800/1000都行'],
  ['预算800 1000都可以'],
  ['总价1200改成1000'],
  ['价格：单人300 双人500'],
  ['场地费200元我出'],
  ['押金200元'],
  ['可以便宜100元吗'],
  ['200元定金'],
  ['500元以上的套餐'],
])('%s: only what the whole shoot costs is its price', (text, yuan) => {
  const { fields, missing } = parse(text);
  // Undefined stays undefined through the &&; otherwise yuan become cents, 1200 being 120,000.
  expect(fields.price_total).toBe(yuan && yuan * 100);
  expect(missing.includes('price_total')).toBe(yuan === undefined);
});

test('reading takes no more than in proportion to the length', () => {
  // Five times what a message may have: what grows with the square of the length takes many seconds here.
  for (const part of ['二十', '一个', '1号', '1月', '下', '明天 ', '1,', '1h', '总价', '按你的', ' ']) {
    // CPU time is measured instead of elapsed time, so waiting on a busy machine doesn't count
    // against the parser.
    const before = process.cpuUsage();
    // Each text has about 20,000 characters whatever the length of the part. repeat() drops the
    // fraction: 按你的 fits 6666 times, which makes 19,998.
    parse(`预算${part.repeat(20_000 / part.length)}`);
    // cpuUsage counts in microseconds, so dividing by 1000 gives milliseconds and the limit is
    // three seconds. The part is passed along to name the text that was too slow.
    expect(process.cpuUsage(before).user / 1000, part).toBeLessThan(3000);
  }
});
