/*
 * Supplies the ready-made phrases from which writeCaption builds a text. The title style picks the
 * titles and the body style picks the sentences and the ending, so one caption can mix two voices.
 * The further sentences in details are shared by all styles.
 */
import type { Aspect, StyleKey } from './caption-options.ts';

interface Voice {
  /**
   * Gets the characters, or what stands in for them, and the first scene. Callers pass a word for
   * a missing scene, so neither argument needs a check here.
   */
  readonly titles: readonly ((who: string, where: string) => string)[];
  /**
   * Called just for aspects that have names; several names arrive as one string joined by 、.
   */
  readonly says: Readonly<Record<Aspect, (name: string) => string>>;
  /**
   * May be empty, as in the plain style; writeCaption then drops it along with other empty
   * sentences.
   */
  readonly end: string;
}

/** Phrases for each style. */
export const voices: Readonly<Record<StyleKey, Voice>> = {
  casual: {
    titles: [
      (who) => `今天拍的是${who}`,
      (who, where) => `${where}里的${who}`,
      (who) => `${who}，随手翻出来几张`,
    ],
    says: {
      role: (name) => `这次拍的是${name}。`,
      scene: (name) => `地方选在${name}，光线刚刚好。`,
      pose: (name) => `${name}那几张最顺手。`,
      look: (name) => `后期调成了${name}的感觉，没有修太多。`,
    },
    end: '你们最喜欢哪一张？',
  },
  literary: {
    titles: [
      (who, where) => `${where}有风，也有${who}`,
      (who) => `借一束光，给${who}`,
      (who, where) => `${who}从${where}走来`,
    ],
    says: {
      role: (name) => `镜头慢下来的时候，${name}就在那里。`,
      scene: (name) => `${name}很安静，适合把故事讲完。`,
      pose: (name) => `${name}的一瞬，比台词更长。`,
      look: (name) => `颜色留给${name}，其余留白。`,
    },
    end: '愿你也在画面里停一会儿。',
  },
  lively: {
    titles: [
      (who) => `${who}来啦！`,
      (who, where) => `快看！${where}里有${who}！`,
      (who) => `谁能拒绝${who}！`,
    ],
    says: {
      role: (name) => `${name}上线！`,
      scene: (name) => `${name}也太好拍了吧！`,
      pose: (name) => `${name}一摆，快门根本停不下来！`,
      look: (name) => `${name}狠狠拿捏！`,
    },
    end: '喜欢就留个言！',
  },
  plain: {
    titles: [(who) => who, (who, where) => `${who} · ${where}`, (who) => `${who}正片`],
    says: {
      role: (name) => `角色：${name}。`,
      scene: (name) => `场景：${name}。`,
      pose: (name) => `动作：${name}。`,
      look: (name) => `风格：${name}。`,
    },
    end: '',
  },
};

/** A further sentence for an aspect with the highest focus. */
export const details: Readonly<Record<Aspect, (name: string) => string>> = {
  // These follow directly after the sentence from says for the same aspect, so they must read well
  // behind every style.
  role: (name) => `${name}的神态和服装细节，拍之前对着资料一处处核过。`,
  scene: (name) => `${name}的前景和远处都留在画面里，一张张看过去能走完整条路。`,
  pose: (name) => `${name}先定重心再抬手，连拍里挑了最自然的一帧。`,
  look: (name) => `${name}的色调从布光就定好了，暗部和高光都留了层次。`,
};
