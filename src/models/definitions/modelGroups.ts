import type { ModelConfig } from '../contract/modelConfig';
import { getModelConfig } from './modelConfigs';

export interface ModelVersion {
  /** The internal model id. */
  id: string;
  /** The short label of this version. */
  version: string;
  name: string;
  config: ModelConfig;
}

/** Versions of one family, which pickers show under one name. */
export interface ModelGroup {
  id: string;
  name: string;
  displayName: string;
  providers: ModelConfig['providers'];
  icon: string;
  color: string;
  versions: readonly ModelVersion[];
}

type Versions = readonly [version: string, modelId: string][];

const groupOf = (icon: string) => (id: string, name: string, color: string, versions: Versions) => ({
  id,
  name,
  displayName: name,
  providers: { parlo: {} },
  icon,
  color,
  versions: versions.map(([version, modelId]): ModelVersion => {
    const config = getModelConfig(modelId);
    if (!config) throw new Error(`The group ${id} names the unknown model ${modelId}`);
    return { id: modelId, version, name: config.name, config };
  }),
});

const images = groupOf('image');
const videos = groupOf('video');
const sounds = groupOf('audio');

/** The image models of the maker's gateway. */
export const imageModelGroups: readonly ModelGroup[] = [
  images('parlo-banana', '香蕉', 'yellow', [
    ['2-lp', 'parlo-banana-2-lp'],
    ['Pro-lp', 'parlo-banana-pro-lp'],
    ['1-lp', 'parlo-banana-1-lp'],
    ['2-sp', 'parlo-banana-2-sp'],
    ['2.1-sp', 'parlo-banana-2-1-sp'],
    ['Pro-sp', 'parlo-banana-pro-sp'],
    ['1-sp', 'parlo-banana-1-sp'],
    ['2-o2', 'parlo-banana-2-o2'],
    ['Pro-o2', 'parlo-banana-pro-o2'],
    ['1-o2', 'parlo-banana-1-o2'],
    ['2-o', 'gemini-3.1-flash-image-preview-o'],
    ['Pro-o', 'gemini-3-pro-image-preview-o'],
    ['1-o', 'gemini-2.5-flash-image-preview-o'],
  ]),
  images('parlo-gpt-image', '全能图片G', 'teal', [
    ['2-lp', 'parlo-image-2-lp'],
    ['2.5-lp', 'parlo-image-2-5-lp'],
    ['2-sp', 'parlo-gpt-image-2'],
    ['2.5-sp', 'parlo-gpt-image-2-5'],
    ['2-o2', 'parlo-image-2-o2'],
    ['2-o', 'parlo-image-2-o'],
  ]),
  images('parlo-doubao-seedream', 'doubao-seedream', 'pink', [
    ['4.5-o', 'doubao-seedream-4-5-o'],
    ['5.0-pro-o', 'doubao-seedream-5-0-pro-o'],
    ['5.0-lite-o', 'doubao-seedream-5-0-lite-o'],
  ]),
  images('parlo-grok-image', '狗可', 'green', [
    ['quality-o', 'parlo-image-quality-o'],
    ['image-x-o', 'parlo-image-x-o'],
    ['image-g-lp', 'parlo-image-g-lp'],
  ]),
  images('parlo-youchuan', '悠船', 'indigo', [
    ['V7', 'parlo-youchuan-v7'],
    ['niji7', 'parlo-youchuan-niji7'],
    ['V8.1', 'parlo-youchuan-v81'],
    ['V8.2', 'parlo-youchuan-v82'],
    ['V8.2-sp', 'parlo-youchuan-v82-sp'],
  ]),
  images('parlo-z-image', 'Z-Image', 'emerald', [
    ['Turbo', 'parlo-z-image-turbo'],
    ['Turbo LoRA', 'parlo-z-image-turbo-lora'],
  ]),
  images('parlo-wan-image', '万相', 'sky', [
    ['2.7', 'parlo-wan-image-2-7'],
    ['2.7Pro', 'parlo-wan-image-2-7-pro'],
  ]),
];

export const getImageModelGroups = () => imageModelGroups;

/** The video models of the maker's gateway. */
export const videoModelGroups: readonly ModelGroup[] = [
  videos('parlo-seedance', 'Seedance', 'rose', [
    ['2.5', 'parlo-seedance-2-5'],
    ['2.5-ht', 'parlo-seedance-2-5-ht'],
    ['2.0', 'parlo-seedance-2-0'],
  ]),
  videos('parlo-kling', '可灵', 'emerald', [
    ['3.0 Pro', 'parlo-kling-pro'],
    ['3.0', 'parlo-kling-std'],
    ['2.6', 'parlo-kling-2-6'],
    ['2.5 Turbo', 'parlo-kling-2-5-turbo'],
  ]),
  videos('parlo-minimax', 'Minimax', 'orange', [
    ['H3', 'parlo-minimax-h3'],
    ['H3-lp', 'parlo-minimax-h3-lp'],
  ]),
  videos('parlo-wan', '万相', 'sky', [
    ['3.0', 'parlo-wan-3-0'],
    ['2.7', 'parlo-wan-2-7'],
    ['2.6', 'parlo-wan-2-6'],
    ['对口型', 'parlo-wan-lipsync'],
  ]),
  videos('parlo-vidu', 'Vidu', 'indigo', [
    ['Q3 Pro', 'parlo-vidu-q3-pro'],
    ['Q3 Turbo', 'parlo-vidu-q3-turbo'],
    ['Q2 Pro', 'parlo-vidu-q2-pro'],
  ]),
  videos('parlo-varenta', 'Varenta', 'yellow', [['3.1 Pro-o', 'parlo-rhart-v31-pro-o']]),
  videos('parlo-zorvik', 'Zorvik视频', 'green', [['1.5-o', 'parlo-zorvik-15-o']]),
  videos('parlo-omni', '全能视频', 'teal', [['Omni Flash', 'parlo-omni-flash']]),
  videos('parlo-quillon', 'Quillon', 'pink', [['1.0', 'parlo-quillon-10']]),
];

/** The sounds of the maker's gateway. */
export const audioModelGroups: readonly ModelGroup[] = [
  sounds('parlo-speech', '语音合成', 'green', [
    ['Seed Audio', 'parlo-seed-audio'],
    ['MiniMax HD', 'parlo-minimax-speech-hd'],
    ['MiniMax Turbo', 'parlo-minimax-speech-turbo'],
    ['可灵', 'parlo-kling-tts'],
  ]),
  sounds('parlo-voice-clone', '声音克隆', 'orange', [['MiniMax', 'parlo-minimax-voice-clone']]),
  sounds('parlo-music', '音乐', 'pink', [
    ['Suno', 'suno_music'],
    ['Suno 歌词', 'suno_lyrics'],
  ]),
];
