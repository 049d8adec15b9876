/** A work of the sample feed; its pictures lie beside this file. */
export interface SampleWork {
  readonly id: string;
  readonly title: string;
  readonly userId: number;
  readonly width: number;
  readonly height: number;
}

export const sampleWorks: readonly SampleWork[] = [
  { id: '202609180001', title: '雪线之上', userId: 1102, width: 960, height: 640 },
  { id: '202609180002', title: '收工后的海', userId: 1105, width: 720, height: 960 },
  { id: '202609180003', title: '风写的字', userId: 1102, width: 768, height: 960 },
  { id: '202609180004', title: '漓江晨雾', userId: 1101, width: 720, height: 960 },
];
