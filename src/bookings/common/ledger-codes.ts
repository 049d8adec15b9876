// The ledger's codes with their names, in the order in which they are offered. The app and the service both
// read them here.

/** Values for named codes. A code without a value is a type error. */
export const byCode = <Name extends string, Value>(
  codes: Readonly<Record<Name, number>>,
  values: Readonly<Record<Name, Value>>,
): ReadonlyMap<number, Value> =>
  new Map(Object.entries<Value>(values).map(([name, value]) => [codes[name as Name], value]));

export const orderStatus = { booked: 1, shot: 2, retouched: 3, delivered: 4, cancelled: 8 } as const;

export const statusLabels = byCode(orderStatus, {
  booked: '已约',
  shot: '已拍摄',
  retouched: '已修图',
  delivered: '已交付',
  cancelled: '取消',
});

/** What a day can be marked as. */
export const dayState = { free: 1, few: 2, full: 3, rest: 4 } as const;

export const coop = { paid: 1, mutual: 2, support: 3, ownWords: 9 } as const;

export const coopLabels = byCode(coop, {
  paid: '收费',
  mutual: '互勉',
  support: '合作支持',
  ownWords: '自定义',
});

export const peopleLabels: ReadonlyMap<number, string> = new Map([
  [1, '单人'],
  [2, '双人'],
  [3, '多人'],
]);

export const eventKinds: ReadonlyMap<number, string> = new Map([
  [1, '漫展'],
  [2, '正片'],
  [3, '棚拍'],
  [4, '外景'],
  [5, '全天跟拍'],
  [9, '自定义'],
]);

export const expenseCategories: ReadonlyMap<number, string> = new Map([
  [1, '交通'],
  [2, '住宿'],
  [3, '门票'],
  [4, '器材'],
  [9, '其他'],
]);
