// The service's words for an event, with their names.

export const eventKinds: ReadonlyMap<number, string> = new Map([
  [1, '漫展'],
  [2, '正片'],
  [3, '棚拍'],
  [4, '外景'],
  [5, '全天跟拍'],
  [9, '自定义'],
]);

/**
 * Keyed by the service's word for the phase. The type includes undefined, so a caller must handle
 * a word that has no entry here.
 */
export const eventPhases: Readonly<
  Record<string, { readonly text: string; readonly fill: string; readonly colour: string } | undefined>
> = {
  ongoing: { text: '进行中', fill: '#e6f5ef', colour: '#1e7a59' },
  ended: { text: '已结束', fill: '#f1f0f4', colour: '#5e5868' },
  upcoming: { text: '即将开始', fill: '#e7edff', colour: '#2e4fb8' },
};
