// The service's numbers for an order, with their names, in the order in which they are offered.

export const peopleLabels: ReadonlyMap<number, string> = new Map([
  [1, '单人'],
  [2, '双人'],
  [3, '多人'],
]);

export const coopLabels: ReadonlyMap<number, string> = new Map([
  [1, '收费'],
  [2, '互勉'],
  [3, '合作支持'],
  [9, '自定义'],
]);

export const statusLabels: ReadonlyMap<number, string> = new Map([
  [1, '已约'],
  [2, '已拍摄'],
  [3, '已修图'],
  [4, '已交付'],
  [8, '取消'],
]);
