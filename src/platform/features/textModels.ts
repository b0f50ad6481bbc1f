import type { ReasoningEffort, TextModelApi } from '@/common/textProtocols';

export const textModelScopes = ['canvas', 'chat', 'qel'] as const;
export const thinkingFormats = ['openai', 'openrouter', 'deepseek', 'zai', 'qwen'] as const;

export type TextModelScope = (typeof textModelScopes)[number];

/** How to talk to a text model. */
export interface TextModelProtocol {
  /** "openai-chat" when absent. */
  api?: TextModelApi;
  /** The model is asked for its reasoning. */
  thinking?: true;
  /** No protocol-specific extra fields in a chat-completions body. */
  noExtraBody?: true;
  /** The provider's word for each effort that the model offers; only "off" may be null. */
  reasoningEfforts?: Partial<Record<ReasoningEffort, string | null>>;
  /** How an "openai-chat" upstream takes the thinking switch. */
  thinkingFormat?: (typeof thinkingFormats)[number];
}

/** What a message to the model may carry. */
export interface TextModelCapabilities {
  supports?: Partial<Record<'image' | 'video' | 'audio' | 'pdf' | 'documents', boolean>>;
  /** Sizes in units of 1,048,576 bytes, the duration in seconds. */
  limits?: Partial<Record<'maxFileSize' | 'maxImageSize' | 'maxVideoSize' | 'maxDuration', number>>;
  /** File extensions with their dot. */
  acceptedFormats?: Partial<Record<'images' | 'videos' | 'audio' | 'documents', string[]>>;
}

export interface TextModelEntry {
  id: string;
  name: string;
  description?: string;
  brand?: string;
  /** Where the model is offered; everywhere when absent. */
  scopes?: TextModelScope[];
  enabled?: false;
  protocol?: TextModelProtocol;
  capabilities?: TextModelCapabilities;
}

export interface TextModelCatalog {
  version: number;
  defaultChatModelId: string;
  models: TextModelEntry[];
}

const everything = { image: true, video: true, audio: true, pdf: true, documents: true };
const images = ['.png', '.jpg', '.jpeg', '.gif', '.webp'];
const videos = ['.mp4', '.avi', '.mov', '.mkv'];
const audio = ['.mp3', '.wav', '.m4a', '.aac'];
const documents = ['.pdf', '.txt', '.csv', '.md'];

const largeFiles: TextModelCapabilities = {
  supports: everything,
  limits: { maxFileSize: 2000, maxImageSize: 100, maxVideoSize: 2000, maxDuration: 3600 },
  acceptedFormats: {
    images: [...images, '.bmp'],
    videos: [...videos, '.webm'],
    audio: [...audio, '.flac'],
    documents,
  },
};
const standardFiles: TextModelCapabilities = {
  supports: everything,
  limits: { maxFileSize: 512, maxImageSize: 20, maxVideoSize: 512 },
  acceptedFormats: { images, videos, audio, documents },
};
const claudeFiles: TextModelCapabilities = {
  supports: { image: true, video: false, audio: false, pdf: true, documents: true },
  limits: { maxFileSize: 32, maxImageSize: 5 },
  acceptedFormats: { images, documents },
};
const textFiles: TextModelCapabilities = {
  supports: { image: false, video: false, audio: false, pdf: true, documents: true },
  limits: { maxFileSize: 50 },
  acceptedFormats: { documents },
};

const claude: TextModelProtocol = {
  api: 'anthropic',
  reasoningEfforts: { off: null, low: 'low', medium: 'medium', high: 'high' },
};
const gemini: TextModelProtocol = {
  api: 'gemini',
  reasoningEfforts: { low: 'low', medium: 'medium', high: 'high' },
};
const chat: TextModelProtocol = { api: 'openai-chat' };
const plainChat: TextModelProtocol = { api: 'openai-chat', noExtraBody: true };

/** `maker` stands before the name in the description, where the name doesn't say it already. */
function model(
  brand: string,
  id: string,
  name: string,
  protocol: TextModelProtocol,
  { maker, capabilities }: { maker?: string; capabilities?: TextModelCapabilities } = {},
): TextModelEntry {
  const description = maker ? `${maker} ${name}` : name;
  return { id, name, description, brand, protocol, ...(capabilities && { capabilities }) };
}

function deepFreeze<Value>(value: Value): Value {
  if (value && typeof value === 'object') Object.values(value).forEach(deepFreeze);
  return Object.freeze(value);
}

/** The text models that are offered until the back end delivers a catalogue of its own. */
export const defaultTextModelCatalog: TextModelCatalog = deepFreeze({
  version: 1,
  defaultChatModelId: 'deepseek-v3.2',
  models: [
    model('Claude', 'claude-opus-4-6', 'Claude Opus 4.6', claude, { maker: 'Anthropic' }),
    model('Claude', 'claude-opus-4-7', 'Claude Opus 4.7', claude, {
      maker: 'Anthropic',
      capabilities: claudeFiles,
    }),
    model('Claude', 'claude-opus-4-8', 'Claude Opus 4.8', claude, {
      maker: 'Anthropic',
      capabilities: claudeFiles,
    }),
    model('Gemini', 'gemini-3.1-pro-preview', 'Gemini 3.1 Pro Preview', gemini, { maker: 'Google' }),
    model('Gemini', 'gemini-3-flash-preview', 'Gemini 3 Flash Preview', gemini, { maker: 'Google' }),
    model('Gemini', 'gemini-3.5-flash', 'Gemini 3.5 Flash', gemini, {
      maker: 'Google',
      capabilities: largeFiles,
    }),
    model('DeepSeek', 'deepseek-v3.2', 'DeepSeek V3.2', { api: 'openai-chat', thinking: true }),
    model('DeepSeek', 'deepseek-v4-pro', 'DeepSeek V4 Pro', chat, { capabilities: textFiles }),
    model('DeepSeek', 'deepseek-v4-flash', 'DeepSeek V4 Flash', chat, { capabilities: textFiles }),
    model('GPT', 'gpt-5.4', 'GPT 5.4', plainChat, { maker: 'OpenAI' }),
    model('GPT', 'gpt-5.4-mini', 'GPT 5.4 Mini', plainChat, { maker: 'OpenAI' }),
    model('GPT', 'gpt-5.4-nano', 'GPT 5.4 Nano', plainChat, { maker: 'OpenAI' }),
    model('GPT', 'gpt-5.5', 'GPT 5.5', chat, { maker: 'OpenAI', capabilities: standardFiles }),
    model('GLM', 'glm-4.7', 'GLM 4.7', chat),
    model('Doubao', 'doubao-seed-2-0-pro-260215', 'Doubao Seed 2.0 Pro', chat, { maker: 'ByteDance' }),
    model('Doubao', 'doubao-seed-2-0-lite-260215', 'Doubao Seed 2.0 Lite', chat, { maker: 'ByteDance' }),
    model('Doubao', 'doubao-seed-2-0-mini-260215', 'Doubao Seed 2.0 Mini', chat, { maker: 'ByteDance' }),
    model('Kimi', 'kimi-k2.5', 'Kimi K2.5', chat, { maker: 'Moonshot' }),
    model('Grok', 'grok-4.2', 'Grok 4.2', chat, { maker: 'xAI', capabilities: standardFiles }),
    model('MiniMax', 'MiniMax-M2.7', 'MiniMax M2.7', chat),
  ],
});
