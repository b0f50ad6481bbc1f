import { type FractionRect, rectIoU } from '@/storage/media/pixels/geometry';
import type { DetectedObject } from '../../recognition/detection';

/** The Chinese names of everything that the detector knows. */
const words: Record<string, string> = {
  person: '人物',
  bicycle: '自行车',
  car: '汽车',
  motorcycle: '摩托车',
  airplane: '飞机',
  bus: '公交车',
  train: '火车',
  truck: '卡车',
  boat: '船',
  'traffic light': '红绿灯',
  'fire hydrant': '消防栓',
  'stop sign': '停车标志',
  'parking meter': '停车计时器',
  bench: '长椅',
  bird: '鸟',
  cat: '猫',
  dog: '狗',
  horse: '马',
  sheep: '羊',
  cow: '牛',
  elephant: '大象',
  bear: '熊',
  zebra: '斑马',
  giraffe: '长颈鹿',
  backpack: '背包',
  umbrella: '雨伞',
  handbag: '手提包',
  tie: '领带',
  suitcase: '行李箱',
  frisbee: '飞盘',
  skis: '滑雪板',
  snowboard: '单板滑雪板',
  'sports ball': '球',
  kite: '风筝',
  'baseball bat': '球棒',
  'baseball glove': '棒球手套',
  skateboard: '滑板',
  surfboard: '冲浪板',
  'tennis racket': '网球拍',
  bottle: '瓶子',
  'wine glass': '酒杯',
  cup: '杯子',
  fork: '叉子',
  knife: '刀',
  spoon: '勺子',
  bowl: '碗',
  banana: '香蕉',
  apple: '苹果',
  sandwich: '三明治',
  orange: '橙子',
  broccoli: '西兰花',
  carrot: '胡萝卜',
  'hot dog': '热狗',
  pizza: '披萨',
  donut: '甜甜圈',
  cake: '蛋糕',
  chair: '椅子',
  couch: '沙发',
  'potted plant': '盆栽',
  bed: '床',
  'dining table': '餐桌',
  toilet: '马桶',
  tv: '电视',
  laptop: '笔记本电脑',
  mouse: '鼠标',
  remote: '遥控器',
  keyboard: '键盘',
  'cell phone': '手机',
  microwave: '微波炉',
  oven: '烤箱',
  toaster: '烤面包机',
  sink: '水槽',
  refrigerator: '冰箱',
  book: '书',
  clock: '时钟',
  vase: '花瓶',
  scissors: '剪刀',
  'teddy bear': '玩偶',
  'hair drier': '吹风机',
  toothbrush: '牙刷',
};

const sameThing = 0.5;

const asPixels = ({ left: x, top: y, width, height }: FractionRect) => ({ x, y, width, height });

/** The name of the object that was detected in a box. */
function detectedName(box: FractionRect, objects: readonly DetectedObject[]): string | undefined {
  const [best] = objects
    .map(({ box: found, label }) => ({ label, match: rectIoU(asPixels(box), asPixels(found)) }))
    .filter(({ match }) => match >= sameThing)
    .sort((a, b) => b.match - a.match);
  return best && words[best.label];
}

const defaultName = /^选区 \d+$/;

function unused(name: (number: number) => string, used: readonly string[]): string {
  let number = 1;
  while (used.includes(name(number))) number++;
  return name(number);
}

/** A name that no other item has, since the prompt tells the items apart by name. */
export function nameSelection(
  box: FractionRect,
  objects: readonly DetectedObject[],
  used: readonly string[],
): string {
  const detected = detectedName(box, objects);
  return detected
    ? unused(number => (number === 1 ? detected : `${detected} ${number}`), used)
    : unused(number => `选区 ${number}`, used);
}

interface Switch {
  name: string;
  from: FractionRect;
  to: FractionRect;
}

/** The name of an item after another reading was chosen. A name that the user has typed stays. */
export function nameAfterSwitch(
  { name, from, to }: Switch,
  objects: readonly DetectedObject[],
  others: readonly string[],
): string {
  const detected = detectedName(from, objects);
  const isAutomatic = defaultName.test(name) || (detected && name.replace(/ \d+$/, '') === detected);
  if (!isAutomatic) return name;
  return defaultName.test(name) && !detectedName(to, objects) ? name : nameSelection(to, objects, others);
}
