/** The words that newcomers click instead of typing. They are sent to image models as they stand here. */
import { type RestyleKind, restyleKinds } from '../../records';

export interface TagGroup {
  /** Unique in all tabs. */
  name: string;
  options: readonly string[];
  /** Options that don't suit everybody: a random pick leaves them out. */
  onlyByHand?: readonly string[];
}

export interface VocabularyTab {
  key: 'character' | 'outfit' | 'scene' | 'pose';
  label: string;
  /** Whole phrases, which join the description in the user's own words. */
  phrases: readonly string[];
  groups: readonly TagGroup[];
}

export const vocabularyTabs: readonly VocabularyTab[] = [
  {
    key: 'character',
    label: '人物',
    phrases: ['真人摄影质感', '皮肤纹理自然', '五官清晰，嘴部无遮挡', '亲切可信的第一印象'],
    groups: [
      {
        name: '身份',
        options: [
          '新闻主播',
          '带货主播',
          '知识博主',
          '企业讲师',
          '产品经理',
          '医生',
          '律师',
          '教师',
          '厨师',
          '健身教练',
          '房产顾问',
          '导游',
        ],
      },
      {
        name: '气质',
        options: ['亲和温暖', '专业干练', '阳光活力', '沉稳可靠', '文艺清新', '时尚大气', '幽默风趣'],
      },
      {
        name: '发型',
        options: ['利落短发', '齐肩中发', '自然长发', '低马尾', '微卷发', '侧分背头', '寸头', '盘发'],
        onlyByHand: ['低马尾', '侧分背头', '寸头', '盘发'],
      },
      { name: '脸型', options: ['鹅蛋脸', '圆脸', '方脸', '瓜子脸'] },
      { name: '体型', options: ['匀称身材', '清瘦身材', '健壮身材', '微胖身材'] },
      {
        name: '妆容',
        options: ['素颜', '自然淡妆', '精致妆容', '干净胡茬', '络腮胡'],
        onlyByHand: ['精致妆容', '干净胡茬', '络腮胡'],
      },
    ],
  },
  {
    key: 'outfit',
    label: '服装',
    phrases: ['衣着整洁合身', '没有文字和商标', '面料质感清晰'],
    groups: [
      {
        name: '服装',
        options: [
          '西装套装',
          '衬衫',
          '针织衫',
          '圆领T恤',
          '连帽卫衣',
          '风衣',
          '牛仔外套',
          '皮夹克',
          '羊毛大衣',
          '新中式套装',
          '运动服',
          'Polo衫',
          '白大褂',
          '厨师服',
          '连衣裙',
          '旗袍',
        ],
        onlyByHand: ['白大褂', '厨师服', '连衣裙', '旗袍'],
      },
      {
        name: '颜色',
        options: ['白色', '黑色', '深蓝色', '浅灰色', '米色', '驼色', '墨绿色', '酒红色', '浅蓝色', '淡粉色'],
      },
      {
        name: '配饰',
        options: ['细框眼镜', '黑框眼镜', '简约腕表', '领带', '丝巾', '珍珠耳钉', '领夹麦克风', '工牌'],
        onlyByHand: ['领带', '丝巾', '珍珠耳钉', '工牌'],
      },
    ],
  },
  {
    key: 'scene',
    label: '场景',
    phrases: ['背景干净不杂乱', '背景轻微虚化', '背景里没有其他人'],
    groups: [
      {
        name: '地点',
        options: [
          '新闻演播室',
          '直播间',
          '现代办公室',
          '落地窗前',
          '书房',
          '客厅',
          '咖啡馆',
          '开放式厨房',
          '教室',
          '健身房',
          '展厅',
          '城市街头',
          '公园草坪',
          '海边',
          '纯色背景墙',
        ],
      },
      {
        name: '光线',
        options: ['柔和自然光', '明亮棚拍光', '清晨阳光', '傍晚暖光', '室内暖灯', '侧面轮廓光'],
      },
      {
        name: '布置',
        options: ['绿植点缀', '书架', '大屏幕', '霓虹灯牌', '产品展示台', '极简留白'],
      },
    ],
  },
  {
    key: 'pose',
    label: '动作',
    phrases: ['看向镜头', '肩膀放松', '头部在画面上方三分之一处'],
    groups: [
      {
        name: '姿势',
        options: ['正面站立', '端坐桌前', '微微侧身', '倚靠桌边', '坐在高脚凳上', '身体略微前倾'],
      },
      {
        name: '手势',
        options: [
          '双手自然交叠',
          '单手打开讲解',
          '手持麦克风',
          '手拿平板电脑',
          '双臂抱于胸前',
          '双手自然下垂',
        ],
      },
      { name: '表情', options: ['自然微笑', '开朗大笑', '认真专注', '温和平静', '自信从容'] },
      { name: '取景', options: ['胸部以上近景', '半身中景', '七分身', '全身'] },
    ],
  },
];

/** The style that says nothing of its own. */
export const neutralStyle = '通用';

export const vocabularyStyles = [
  neutralStyle,
  '写实摄影',
  '商务形象照',
  '新闻播报',
  '生活随拍',
  '电影质感',
  '杂志大片',
  '国风',
  '3D卡通',
  '日系动漫',
] as const;

/** The chosen option of each group, by the group's name. */
export type ChosenTags = Readonly<Record<string, string>>;

export interface RestyleWords {
  /** On the screen, and in the prompt that says what changes and what stays. */
  label: string;
  hint: string;
  /** The names of the groups that belong to it. */
  groups: readonly string[];
  /** Says the chosen options in a sentence's words. Each stands in it as it is. */
  phrases(chosen: ChosenTags): (string | undefined | false)[];
}

/** In the order in which they are always named. */
export const restyleVocabulary: Record<RestyleKind, RestyleWords> = {
  pose: {
    label: '动作',
    hint: '换姿势、手势和表情，服装与背景不变',
    groups: ['姿势', '手势', '表情', '取景'],
    phrases: ({ 姿势, 手势, 表情, 取景 }) => [姿势, 手势, 表情, 取景],
  },
  outfit: {
    label: '服装',
    hint: '换一身衣服和配饰',
    groups: ['服装', '颜色', '配饰'],
    phrases: ({ 服装, 颜色 = '', 配饰 }) => [
      (服装 || 颜色) && `穿${颜色}${服装 ?? '衣服'}`,
      配饰 && `搭配${配饰}`,
    ],
  },
  background: {
    label: '背景',
    hint: '换地点、光线和布置',
    groups: ['地点', '光线', '布置'],
    phrases: ({ 地点, 光线, 布置 }) => [地点 && `背景是${地点}`, 光线, 布置 && `背景里有${布置}`],
  },
};

/** Each once, in their order. */
export const inRestyleOrder = (kinds: readonly RestyleKind[]): RestyleKind[] =>
  restyleKinds.filter(kind => kinds.includes(kind));

/** Examples for users who don't know what to write. */
export const descriptionExamples = [
  {
    label: '知性女主播',
    text: '知性的女主播，齐肩中发，浅灰色西装外套，坐在明亮的演播室里，自然微笑看向镜头',
  },
  {
    label: '科技男讲师',
    text: '三十多岁的男讲师，细框眼镜，深蓝色衬衫，站在现代办公室的大屏幕前，单手打开讲解',
  },
  { label: '美食博主', text: '开朗的美食博主，米色围裙，站在开放式厨房的岛台后，柔和自然光，半身中景' },
  { label: '国风讲书人', text: '气质沉稳的讲书人，墨绿色新中式套装，背后是木质书架和暖色台灯，端坐桌前' },
  { label: '健身教练', text: '阳光的健身教练，黑色运动服，健身房背景轻微虚化，双臂抱于胸前，自信地看向镜头' },
] as const;
