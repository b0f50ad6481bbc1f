import { qwenTTSProvider } from '@/models/providers/registry';
import { takesInstructions } from '@/models/speech/qwenVoices';
import { countScriptChars, plainScript, scriptBodyOf } from '../../script/plainScript';
import { dashScopeKey } from '../../shell/dashScopeKey';
import { createSpeechDocument, storedFields } from '../../stores/speechDocument';
import { createSpeechRun } from '../../stores/speechRun';
import { failureOf, keyProblem } from '../dashScopeOrder';
import { type ApplyHistory, modeOf } from '../engineChoice';
import { fileTime, orderSpeech, speechOrder } from '../keepSpeech';
import { mayGenerate } from '../mayGenerate';
import { bringBack, type TimedSpeech } from '../result/timedSpeech';

export const qwenLimit = qwenTTSProvider.maxTextLength;
export const usualLanguage = 'Chinese';

const initial = () => ({ text: '', voice: 'Cherry', languageType: usualLanguage, instruction: '' });

export const qwenDocument = createSpeechDocument({
  page: 'audio-gen',
  name: 'qwen',
  initial,
  fields: {
    text: { group: 'text', label: '编辑文案' },
    voice: { group: 'voice', label: '换音色' },
    languageType: { group: 'language', label: '切换语种' },
    instruction: { group: 'instruction', label: '输入指令' },
  },
});

export const qwenRun = createSpeechRun<TimedSpeech>('qwen', speechOrder);

/** The history's name for a mode. */
export const segOf = (mode: string) => (mode === 'standard' ? 'flash' : mode);

const safe = (text: string, others: RegExp, sign: string) => text.replace(others, sign);

function problemOf(text: string, voice: string, key: string): string | undefined {
  if (!text.trim()) return '请输入要转换的文本内容';
  const count = countScriptChars(text);
  if (count > qwenLimit) return `文本长度超过限制（${count}/${qwenLimit} 字符）`;
  return voice ? keyProblem(key) : '请先选择或创建音色';
}

export async function generateQwenSpeech(): Promise<void> {
  if (qwenRun.read().isGenerating || !mayGenerate()) return;
  const { voice, languageType, instruction, ...doc } = qwenDocument.read();
  const text = plainScript(doc.text);
  const apiKey = dashScopeKey();
  const problem = problemOf(text, voice, apiKey);
  if (problem) return qwenRun.fail(problem);
  const mode = modeOf('qwen');
  const seg = segOf(mode);
  const hasInstruction = mode === 'instruct' && takesInstructions(voice) && instruction.trim() !== '';

  await qwenRun.start(
    async orders => {
      const params = {
        text,
        languageType,
        voiceId: voice,
        model: mode === 'instruct' ? 'qwen3-tts-instruct-flash' : 'qwen3-tts-flash',
        ...(hasInstruction && { instructions: instruction, optimizeInstructions: true }),
      };
      const head = safe(text.slice(0, 20), /[^\w\u4e00-\u9fa5]/g, '_');
      const filename = `tts_${seg}_${safe(voice, /[^\w-]/g, '_')}_${head}_${fileTime()}.wav`;
      const entry = { text, voiceName: voice, provider: 'qwen', seg, page: 'audio-gen' } as const;
      const config = { subMode: mode, languageType, ...(hasInstruction && { instruction }) };
      const metadata = { provider: 'qwen', model: seg, voiceId: voice, voiceName: voice, text, languageType };
      return orderSpeech(orders, params, async ({ order }) => ({
        result: { audioUrl: (await qwenTTSProvider.generateSpeech({ ...params, apiKey, order })).audioUrl },
        entry: { ...entry, config },
        file: { filename, metadata: { ...metadata, createdAt: Date.now() } },
      }));
    },
    failureOf('qwen-tts', { mode: seg, voice, text }),
    { isOwnKey: true },
  );
}

export const applyToQwen: ApplyHistory = request => {
  const { config = {}, text, voiceName } = request;
  return bringBack(request, { document: qwenDocument, run: qwenRun, generate: generateQwenSpeech }, doc => ({
    instruction: '',
    ...storedFields(initial(), config),
    text: text === undefined ? doc.text : scriptBodyOf({ text, config }),
    voice: voiceName || doc.voice,
  }));
};
