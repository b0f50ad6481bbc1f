import { infiniteTalkModel } from '@/models/video/infiniteTalk';
import { presenterModels } from '@/models/video/upstreamModels';

/** What lets a portrait speak. */
export interface AvatarDriver {
  id: string;
  label: string;
  hint: string;
  engine: 'infinitetalk' | 'kling' | 'seedance';
  /** The gateway's name for it, also in the price table. */
  apiModel: string;
  maxAudioSec?: number;
  /** The first is the default. */
  resolutions?: readonly string[];
  supportsMotion: boolean;
}

const defaultDriver: AvatarDriver = {
  id: 'infinitetalk',
  label: 'InfiniteTalk',
  hint: '口型稳定、价格低，适合长期口播',
  engine: 'infinitetalk',
  apiModel: infiniteTalkModel,
  supportsMotion: false,
};

/** In the order in which they are offered. */
export const avatarDrivers: readonly AvatarDriver[] = [
  defaultDriver,
  {
    id: 'kling',
    label: '可灵数字人',
    hint: '表情和手势更自然，可以描述动作',
    engine: 'kling',
    apiModel: presenterModels.kling,
    maxAudioSec: 60,
    supportsMotion: true,
  },
  {
    id: 'seedance',
    label: 'Seedance 数字人',
    hint: '动作幅度大、画面有电影感，可以选分辨率',
    engine: 'seedance',
    apiModel: presenterModels.seedance,
    maxAudioSec: 15,
    resolutions: ['720p', '480p', '1080p'],
    supportsMotion: true,
  },
];

export const findAvatarDriver = (id: string | undefined): AvatarDriver | undefined =>
  avatarDrivers.find(driver => driver.id === id);

/** The default one for an id that is missing or unknown. */
export const avatarDriverOf = (id: string | undefined): AvatarDriver => findAvatarDriver(id) ?? defaultDriver;

/** In characters. */
export const maxMotionLength = 200;

export const motionPresets: readonly { label: string; text: string }[] = [
  { label: '自然讲述', text: '面向镜头自然讲述，偶尔点头，双手随语气做小幅手势，表情亲切' },
  { label: '沉稳播报', text: '坐姿端正，目光注视镜头，头部和肩膀基本不动，神情专注沉稳' },
  { label: '热情推荐', text: '身体微微前倾，笑容明亮，说到重点时抬手示意，语气热情有感染力' },
  { label: '轻松聊天', text: '姿态放松，不时微笑和侧头，像和朋友聊天一样，手势随意自然' },
  { label: '耐心讲解', text: '语速平缓，边说边用手掌比划要点，说完一句稍作停顿，神情耐心' },
];
