export interface RankingBoard {
  readonly mode: string;
  readonly label: string;
  readonly accent: string;
  readonly textColour: string;
}

/** The boards in the order of their chips; the first one is open at the start. */
export const rankingBoards: readonly RankingBoard[] = [
  { mode: 'likes_new_work', label: '新作榜', accent: '#FD8BA8', textColour: '#3A2230' },
  { mode: 'likes_day', label: '日榜', accent: '#EA6532', textColour: '#FFFFFF' },
  { mode: 'likes_week', label: '周榜', accent: '#3B82DF', textColour: '#FFFFFF' },
  { mode: 'likes_month', label: '月榜', accent: '#7349D8', textColour: '#FFFFFF' },
  { mode: 'likes_newcomer', label: '新人榜', accent: '#49D6C8', textColour: '#16302C' },
];
