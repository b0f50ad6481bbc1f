import { isRecord } from '@/common/isRecord';
import { promptReversePrompts } from './promptReverse/prompts';
import { promptReverseRuleLibrary } from './promptReverse/ruleLibrary';
import {
  type PromptReverseModels,
  type PromptReverseTuning,
  promptReverseModels,
  promptReverseTuning,
} from './promptReverse/tuning';
import { type PromptReverseVideoPrompts, promptReverseVideoPrompts } from './promptReverse/videoPrompts';
import { defaultTextModelCatalog } from './textModels';

export interface TelemetryClientConfig {
  enabled: boolean;
  sample: Record<string, number>;
  flushIntervalMs: number;
  eventAllow: string[];
  disabledVersions: string[];
  control: Record<string, unknown>;
}

/** Which records of the desktop edition sync to the cloud. */
export interface CloudStorageConfig {
  library: boolean;
  prompts: boolean;
  voices: boolean;
  projects: boolean;
}

/**
 * What the admin back end can switch while people work. Values of type `unknown` are read through the parser of the
 * room that uses them, which also holds against a malformed delivery.
 */
export interface FeatureConfigs {
  'bottombar.providers.allowed': string[];
  'realPerson.enabled': boolean;
  'template.upload.enabled': boolean;
  'template.plaza.enabled': boolean;
  'style.plaza.enabled': boolean;
  'feedback.helpUrl': string;
  /** The customer service's contact: a title and a link, shown as a QR code. */
  'feedback.serviceQr': unknown;
  'text.models': unknown;
  'chat.useAssistantUi': boolean;
  'error.rules': unknown;
  'qel.enabled': boolean;
  'qelCanvas.enabled': boolean;
  'qel.pluginInstaller.enabled': boolean;
  'qel.recommendedPlugins.enabled': boolean;
  'qel.pluginManager.enabled': boolean;
  'qel.builtinPlugins.enabled': boolean;
  'qel.pluginMarket.enabled': boolean;
  'qel.schedule.enabled': boolean;
  'qel.webSearch.enabled': boolean;
  'qel.devContext.enabled': boolean;
  'model.groups': unknown;
  'koubo.enabled': boolean;
  'music.enabled': boolean;
  'layerSplit.enabled': boolean;
  'cut.enabled': boolean;
  'koubo.voicePreviews': Record<string, string>;
  'koubo.lipsyncConcurrency': number;
  /** Null leaves it to the server. */
  'comic.imageConcurrency': number | null;
  'tts.voicePreviews': Record<string, string>;
  'tts.voiceLibrary.recommendCount': number;
  'tts.seedAudio.voiceClone.enabled': boolean;
  'tts.seedAudio.voiceDesign.enabled': boolean;
  'tts.seedAudio.voiceDesign.speakerId': string;
  'promptReverse.enabled': boolean;
  'promptReverse.models': PromptReverseModels;
  'promptReverse.prompts': unknown;
  'promptReverse.tuning': PromptReverseTuning;
  'promptReverse.ruleLibrary': unknown;
  'promptReverse.videoPrompts': PromptReverseVideoPrompts;
  'telemetry.client': TelemetryClientConfig;
  cloud_storage: CloudStorageConfig;
  'priceQuote.enabled': boolean;
  'projectPresence.enabled': boolean;
}

const telemetryClient: TelemetryClientConfig = {
  enabled: true,
  sample: {},
  flushIntervalMs: 120_000,
  eventAllow: [],
  disabledVersions: [],
  control: {},
};

/** The patch that leaves the built-in model groups as they are. */
const unchangedModelGroups = { version: 1 };

/** The values that hold until the back end says otherwise. */
export const defaultFeatureConfigs: FeatureConfigs = {
  'bottombar.providers.allowed': ['parlo', 'volcengine', 'alibaba'],
  'realPerson.enabled': true,
  'template.upload.enabled': false,
  'template.plaza.enabled': false,
  'style.plaza.enabled': false,
  'feedback.helpUrl': '',
  'feedback.serviceQr': null,
  'text.models': defaultTextModelCatalog,
  'chat.useAssistantUi': true,
  'error.rules': { version: 1, vendors: [], rules: [] },
  'qel.enabled': false,
  'qelCanvas.enabled': true,
  'qel.pluginInstaller.enabled': false,
  'qel.recommendedPlugins.enabled': false,
  'qel.pluginManager.enabled': false,
  'qel.builtinPlugins.enabled': false,
  'qel.pluginMarket.enabled': false,
  'qel.schedule.enabled': false,
  'qel.webSearch.enabled': false,
  'qel.devContext.enabled': false,
  'model.groups': unchangedModelGroups,
  'koubo.enabled': true,
  'music.enabled': true,
  'layerSplit.enabled': true,
  'cut.enabled': false,
  'koubo.voicePreviews': {},
  'koubo.lipsyncConcurrency': 3,
  'comic.imageConcurrency': null,
  'tts.voicePreviews': {},
  'tts.voiceLibrary.recommendCount': 6,
  'tts.seedAudio.voiceClone.enabled': false,
  'tts.seedAudio.voiceDesign.enabled': false,
  'tts.seedAudio.voiceDesign.speakerId': '',
  'promptReverse.enabled': true,
  'promptReverse.models': promptReverseModels,
  'promptReverse.prompts': promptReversePrompts,
  'promptReverse.tuning': promptReverseTuning,
  'promptReverse.ruleLibrary': promptReverseRuleLibrary,
  'promptReverse.videoPrompts': promptReverseVideoPrompts,
  'telemetry.client': telemetryClient,
  cloud_storage: { library: false, prompts: false, voices: false, projects: false },
  'priceQuote.enabled': false,
  'projectPresence.enabled': false,
};

export const featureConfigKeys = Object.keys(defaultFeatureConfigs) as (keyof FeatureConfigs)[];

/**
 * Whether a delivered value can stand where its default does. What is inside an object is for its readers to test, and
 * null is a switch's own "off".
 */
export function isUsableFor(usual: unknown, value: unknown): boolean {
  if (usual === null) return true;
  if (typeof usual === 'boolean') return value === null || typeof value === 'boolean';
  if (Array.isArray(usual)) return Array.isArray(value);
  return isRecord(usual) ? isRecord(value) : typeof value === typeof usual;
}

/** Switches off what the browser edition can't do, whatever the back end switches on. */
export const webFeatureOverrides: Partial<FeatureConfigs> = {
  'bottombar.providers.allowed': ['parlo'],
  'qel.enabled': false,
  'qelCanvas.enabled': false,
  'koubo.enabled': false,
  'music.enabled': false,
  'cut.enabled': false,
};

/** The overseas build reaches the user's own Volcengine Ark and none of the maker's services. */
export const overseasFeatureOverrides: Partial<FeatureConfigs> = {
  'bottombar.providers.allowed': ['volcengine'],
  'realPerson.enabled': false,
  'template.upload.enabled': false,
  'template.plaza.enabled': false,
  'style.plaza.enabled': false,
  'feedback.helpUrl': '',
  'feedback.serviceQr': null,
  'text.models': defaultTextModelCatalog,
  'error.rules': {
    version: 1,
    rules: [
      { id: 'missing-api-key', message: '未配置火山方舟 API Key，请在设置中填写' },
      { id: 'invalid-api-key', message: '火山方舟 API Key 无效或已过期，请在设置中检查' },
    ],
  },
  'qel.enabled': false,
  'qelCanvas.enabled': false,
  'model.groups': unchangedModelGroups,
  'koubo.enabled': false,
  'music.enabled': false,
  'layerSplit.enabled': false,
  'cut.enabled': false,
  'tts.seedAudio.voiceClone.enabled': false,
  'tts.seedAudio.voiceDesign.enabled': false,
  'promptReverse.enabled': false,
  'telemetry.client': { ...telemetryClient, enabled: false, sample: { task: 0, ui: 0 } },
  'priceQuote.enabled': false,
  'projectPresence.enabled': false,
};
