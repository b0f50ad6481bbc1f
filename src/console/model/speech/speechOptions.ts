/*
 * Holds the choices that the speech settings offer, each as a stored value with its label. The
 * popovers draw these lists, and the one-line summaries look up labels in some of them. A label
 * can be reworded freely, but a changed value no longer matches what a configuration already
 * holds.
 */
import { seedAudioFormats } from '@/models/speech/seedAudioFormats';
import type { LabelledValue } from '../records';

/**
 * For names shown just as they are stored: 'speech-02-hd' serves as both value and label.
 */
const unlabelled = (values: readonly string[]): LabelledValue[] =>
  values.map(value => ({ value, label: value }));

export const TTS_EMOTIONS: readonly LabelledValue[] = [
  { value: 'happy', label: '开心' },
  { value: 'sad', label: '悲伤' },
  { value: 'angry', label: '愤怒' },
  { value: 'fearful', label: '害怕' },
  { value: 'disgusted', label: '厌恶' },
  { value: 'surprised', label: '惊讶' },
  { value: 'neutral', label: '中性' },
];

export const VOICE_CLONE_BASE_MODELS = unlabelled([
  'speech-02-hd',
  'speech-02-turbo',
  'speech-2.5-hd-preview',
  'speech-2.5-turbo-preview',
  'speech-2.6-hd',
  'speech-2.6-turbo',
  'speech-2.8-turbo',
  'speech-2.8-hd',
]);

/**
 * The empty value is a choice of its own, no boost, and differs from 'auto'. 'Chinese,Yue' is a
 * single value in spite of its comma.
 */
export const LANGUAGE_BOOST_OPTIONS = [
  { value: '', label: '不增强' },
  ...unlabelled([
    'auto',
    'Chinese',
    'Chinese,Yue',
    'English',
    'Arabic',
    'Russian',
    'Spanish',
    'French',
    'Portuguese',
    'German',
    'Turkish',
    'Dutch',
    'Ukrainian',
    'Vietnamese',
    'Indonesian',
    'Japanese',
    'Italian',
    'Korean',
    'Thai',
    'Polish',
    'Romanian',
    'Greek',
    'Czech',
    'Finnish',
    'Hindi',
  ]),
];

/**
 * Nothing here tells which language a voice speaks; the popover asks the user to match the two.
 */
export const KLING_TTS_VOICES = unlabelled([
  'genshin_vindi2',
  'zhinen_xuesheng',
  'tiyuxi_xuedi',
  'ai_shatang',
  'genshin_klee2',
  'genshin_kirara',
  'ai_kaiya',
  'tiexin_nanyou',
  'ai_chenjiahao_712',
  'girlfriend_1_speech02',
  'chat1_female_new-3',
  'girlfriend_2_speech02',
  'cartoon-boy-07',
  'cartoon-girl-01',
  'ai_huangyaoshi_712',
  'you_pingjing',
  'ai_laoguowang_712',
  'chengshu_jiejie',
  'zhuxi_speech02',
  'uk_oldman3',
  'laopopo_speech02',
  'heainainai_speech02',
  'dongbeilaotie_speech02',
  'chongqingxiaohuo_speech02',
  'chuanmeizi_speech02',
  'chaoshandashu_speech02',
  'ai_taiwan_man2_speech02',
  'xianzhanggui_speech02',
  'tianjinjiejie_speech02',
  'diyinnansang_DB_CN_M_04-v2',
  'yizhipiannan-v1',
  'guanxiaofang-v2',
  'tianmeixuemei-v1',
  'daopianyansang-v1',
  'mengwa-v1',
  'AOT',
  'oversea_male1',
  'girlfriend_4_speech02',
  'chat_0407_5-1',
  'uk_boy1',
  'PeppaPig_platform',
  'ai_huangzhong_712',
  'calm_story1',
  'uk_man2',
  'reader_en_m-v1',
  'commercial_lady_en_f-v1',
]);

export const KLING_TTS_LANGUAGES: readonly LabelledValue[] = [
  { value: 'zh', label: '中文' },
  { value: 'en', label: '英文' },
];

/**
 * Follows the keys of the format table, so a format added there is offered here too.
 */
export const SEED_AUDIO_FORMATS = unlabelled(Object.keys(seedAudioFormats));

/**
 * The values stay numbers, unlike those of the other lists. 44100 is shown as 44.1k and 8000 as
 * 8k.
 */
export const SEED_AUDIO_SAMPLE_RATES = [8000, 16_000, 24_000, 32_000, 44_100, 48_000].map(value => ({
  value,
  label: `${value / 1000}k`,
}));

/** Without a voice the model makes one up that suits the text. */
export const automaticVoice: LabelledValue = { value: '', label: '自动音色' };
