import privacy from '../../src/assets/legal/privacy.md?raw';
import terms from '../../src/assets/legal/terms.md?raw';
import { libraryGraceDays } from '../billing/members.ts';

interface Document {
  readonly title: string;
  readonly lead: string;
  readonly sections: readonly (readonly [heading: string, ...paragraphs: string[]])[];
}

/** The agreements as the app has them built in: whoever reads them here agrees to the same. */
export const agreements = {
  '/user-agreement': { title: '用户协议', text: terms },
  '/user-agreement/privacy': { title: '隐私政策', text: privacy },
};

/** What users can look up besides, by path. */
export const documents: Readonly<Record<string, Document>> = {
  '/user-agreement/membership': {
    title: '高级会员与积分服务规则',
    lead: '会员和积分怎样购买、使用和退款。',
    sections: [
      [
        '会员',
        '会员在有效期内可以使用更多例图队列和私人图库。到期后内容保留，超出免费额度的部分只能查看。',
        `私人图库在到期后保留 ${libraryGraceDays} 天，之后删除；在这之前续费，图片都在。`,
      ],
      ['积分', '积分用于需要计算资源的功能，使用前会先显示需要多少。没有完成的任务会退回积分。'],
      ['退款', '购买后 7 天内没有使用过会员功能，可以申请退款。'],
    ],
  },
  '/user-agreement/complaints': {
    title: '侵权投诉与申诉规则',
    lead: '作品被盗用，或者你的作品被误下架时，可以这样做。',
    sections: [
      ['投诉', '在作品或主页上选择“举报”，选好原因并写清情况。我们会先保留证据，再处理内容。'],
      ['申诉', '对处理结果有异议，可以在申诉页说明理由并附上原图链接。我们会在 3 个工作日内答复。'],
    ],
  },
};

/** A checklist for shoots that users download from the manual. */
export const checklist = `拍摄前检查清单

出发前一天
[ ] 相机和闪光灯电池充满
[ ] 存储卡清空，带备用卡
[ ] 和客人确认时间、地点和角色
[ ] 看天气和日落时间

到现场
[ ] 白平衡和画质设置
[ ] 试拍一张，检查曝光和对焦
[ ] 道具和假发整理

收工
[ ] 当场备份一份
[ ] 在排单表里标记“已拍摄”
`;
