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

export const orderStatus = { booked: 1, shot: 2, retouched: 3, delivered: 4, cancelled: 8 } as const;

export const statusLabels: ReadonlyMap<number, string> = new Map([
  [orderStatus.booked, '已约'],
  [orderStatus.shot, '已拍摄'],
  [orderStatus.retouched, '已修图'],
  [orderStatus.delivered, '已交付'],
  [orderStatus.cancelled, '取消'],
]);
