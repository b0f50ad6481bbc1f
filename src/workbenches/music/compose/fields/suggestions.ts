interface SongExample {
  name: string;
  prompt: string;
  style: string;
}

export const songExamples: readonly SongExample[] = [
  {
    name: '江南烟雨',
    prompt: '雨后的江南古镇，青石板路泛着微光，撑伞的人慢慢走过石桥，旋律婉转悠远',
    style: '国风、琵琶、笛子、温柔女声',
  },
  {
    name: '公路日落',
    prompt: '开车驶向海边，夕阳铺满公路，风从车窗灌进来，自由又有一点想念',
    style: '流行摇滚、电吉他、明亮男声',
  },
  {
    name: '深夜便利店',
    prompt: '凌晨两点的便利店，一个人吃着热汤，窗外霓虹安静地闪，慵懒而温暖',
    style: 'Lo-fi、爵士和弦、轻声哼唱',
  },
  {
    name: '英雄登场',
    prompt: '大战前夜，旗帜在风中展开，鼓点由远及近，情绪一层层推向高潮',
    style: '史诗管弦、战鼓、合唱',
  },
];

export const inspirations: readonly string[] = [
  '清晨第一班地铁，城市慢慢醒来，脚步声渐渐汇成节奏',
  '外婆家的夏天，蝉鸣、凉席和井水里的西瓜，安静又甜',
  '雪夜里的小木屋，炉火噼啪作响，两个人低声说着以后',
  '毕业那天的操场，大家笑着告别，谁也没有先转身',
  '宇航员独自漂浮在太空，望着蓝色的地球，辽阔而孤独',
  '老城的夜市热气腾腾，吆喝声此起彼伏，让人忍不住跟着摇摆',
  '失恋后的第一场雨，走过曾经一起走的街，终于可以放下',
  '少年骑车冲下长坡，风把衬衫吹得鼓起来，什么都不怕',
  '海底的鲸缓缓游过，光从水面漏下来，一切都很慢',
  '除夕夜赶回家的人，推开门的一刻灯火通明，眼眶一热',
  '霓虹闪烁的未来都市，飞车掠过高楼，节拍冷峻有力',
  '草原上的星空，篝火旁有人弹起马头琴，歌声传得很远',
];

export const styleTags: readonly string[] = [
  '流行',
  '国风',
  '民谣',
  '摇滚',
  '电子',
  '说唱',
  'R&B',
  '爵士',
  '古筝',
  '钢琴',
  '弦乐',
  '温柔女声',
  '磁性男声',
  '治愈',
  '热血',
];

/** A suggestion other than the present text. */
export function pickInspiration(present: string, random: () => number = Math.random): string {
  const others = inspirations.filter(text => text !== present);
  return others[Math.floor(random() * others.length)] ?? present;
}

/** The style with one more tag; nothing when it has that already. */
export function addStyleTag(style: string, tag: string): string | undefined {
  if (style.includes(tag)) return undefined;
  const rest = style.trim().replace(/[，,、\s]+$/, '');
  return rest ? `${rest}、${tag}` : tag;
}
