import { doubt } from './doubt';
import { textOf } from './values';

const cameraWord = '(?:镜头|机位|摄影机|摄像机)';
const hasCameraWord = new RegExp(cameraWord);
const isFixed = new RegExp(
  `^固定$|固定镜头|固定机位|${cameraWord}(?:保持|基本|大致|近似|相对)?(?:固定|静止)`,
);
const isNotFixed = /并非固定|不是固定|非固定/;
const isMove = new RegExp(
  '推近|推进|推镜|后退|前移|拉远|拉镜|摇镜|摇摄|俯摇|仰摇|横移|侧移|平移|移镜|跟拍|跟随|环绕|绕拍|升降|上升|下降|俯仰|航拍|手持|滑轨|轨道|变焦|缩放|甩镜|旋转镜头|镜头旋转|切镜|切换镜头' +
    `|${cameraWord}[^，,；;。]{0,16}?(?:移动|调整|位置变化|回到)` +
    // "In the camera's view" and "before the camera" tell of the subject.
    `|${cameraWord}(?![中里内前外])[^，,；;。]{0,16}?(?:[摇绕移升降抬甩晃抖推拉跟穿]|俯冲|旋转|靠近|贴近|远离|后撤|倾斜)` +
    '|[左右上下][摇移](?![摆头])|^(?:升起|漂移)$',
);
const hasSubject = /主体|人物|角色|模特|商品|产品|服装|演员|男人|男性|男孩|女人|女性|女孩|鸟|动物|车辆|物体/;

const unknownCamera = '未识别明确运镜';

/** Reduces a model's description of the camera to the camera's movement. */
export function normaliseCameraMovement(value: unknown): string {
  const kept: string[] = [];
  for (const part of textOf(value)
    .replace(/\s+/g, ' ')
    .split(/[，,；;。]+/)) {
    const piece = part.trim();
    if (piece === '') continue;
    if (doubt.test(piece)) {
      kept.push(piece);
      continue;
    }
    const [fixed, move] = [isFixed.test(piece), isMove.test(piece)];
    const isOfSubject = hasSubject.test(piece) && !hasCameraWord.test(piece);
    if (isNotFixed.test(piece) || isOfSubject || !(fixed || move)) continue;
    const text = fixed && !move && !/\d.*秒/.test(piece) ? '固定镜头' : piece;
    if (!kept.includes(text)) kept.push(text);
  }
  return kept.join('，') || unknownCamera;
}
