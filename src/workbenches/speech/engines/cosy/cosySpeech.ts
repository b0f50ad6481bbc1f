/*
 * Creates for each CosyVoice model a document with its undo history, a run, and the functions that
 * generate speech and bring an old one back. They are made when the module loads and so outlive
 * the page that shows them. generate reads the document once, derives the text to send, checks it
 * and starts the run, whose result and stored entry are built from those same values. applyHistory
 * goes the opposite way and turns a stored entry into fields of the document.
 */
import { dashScopeLength, speechPieceLimit } from '@/common/speechText';
import { cosyVoiceProvider } from '@/models/providers/registry';
import { countScriptChars, plainScript, scriptBodyOf } from '../../script/plainScript';
import type { SpeechAdvancedParams } from '../../script/ssml/SpeechParamsChip';
import { type SsmlParams, scriptToSsml, withoutMarkup } from '../../script/ssml/ssml';
import { dashScopeKey } from '../../shell/dashScopeKey';
import { createSpeechDocument, storedFields } from '../../stores/speechDocument';
import { createSpeechRun } from '../../stores/speechRun';
import type { CosyVoiceModel } from '../../voices/clone/cosyClone';
import { failureOf, keyProblem } from '../dashScopeOrder';
import { type ApplyHistory, modeOf } from '../engineChoice';
import { choiceOf, hasSystemInstruct, systemInstruction, usualInstruct } from '../instruct/instructions';
import { orderSpeech, speechOrder } from '../keepSpeech';
import { mayGenerate } from '../mayGenerate';
import { bringBack, type TimedSpeech } from '../result/timedSpeech';

export const cosyLimit = cosyVoiceProvider.maxTextLength;
/**
 * Used by a new document and by the page's reset, so both arrive at the same values.
 */
export const usualParams = { rate: 1, pitch: 1, volume: 60 };

/**
 * enableInstruct is left out because the engine's mode already says it; a second copy here could
 * contradict it.
 */
export interface CosyDoc extends Omit<SpeechAdvancedParams, 'enableInstruct'> {
  text: string;
  voice: string;
  rate: number;
  pitch: number;
  volume: number;
  instructChoice: typeof usualInstruct;
}

/**
 * A function, so that each call gives new arrays and objects and the two models' documents share
 * none.
 */
const initial = (): CosyDoc => ({
  ...usualParams,
  text: '',
  voice: '',
  languageHints: ['zh'],
  instructText: '',
  instructChoice: usualInstruct,
  ssmlMode: false,
  ssmlParams: {},
  enableTimestamp: false,
});

/**
 * One object for the sliders and the markup's settings, which gives them the same group and label.
 */
const params = { group: 'params', label: '调整参数' };
const instruction = { group: 'instruction', label: '输入指令' };

/** How the voice is told to speak: as chosen where it knows certain words only, else as typed. */
export const instructionOf = ({
  voice,
  instructChoice,
  instructText,
}: Pick<CosyDoc, 'voice' | 'instructChoice' | 'instructText'>): string =>
  hasSystemInstruct(voice) ? systemInstruction(voice, instructChoice) : instructText.trim();

/**
 * Each call has its own document and run, so the two models keep separate scripts and histories.
 */
function createCosySpeech(model: CosyVoiceModel) {
  const document = createSpeechDocument<CosyDoc>({
    page: 'audio-gen',
    name: model,
    initial,
    fields: {
      text: { group: 'text', label: '编辑文案' },
      voice: { group: 'voice', label: '换音色' },
      instructText: instruction,
      instructChoice: instruction,
      ssmlMode: { group: 'ssml', label: '切换 SSML', lock: true },
      rate: params,
      pitch: params,
      volume: params,
      ssmlParams: params,
      languageHints: { group: 'language', label: '切换语种' },
    },
    alsoKept: ['enableTimestamp'],
  });
  const run = createSpeechRun<TimedSpeech>(model, speechOrder);

  async function generate(): Promise<void> {
    // Returns without a message if speech is already being generated, so a second click can't
    // place another order.
    if (run.read().isGenerating || !mayGenerate()) return;
    const doc = document.read();
    const { voice, ssmlMode, enableTimestamp, languageHints } = doc;
    const script = plainScript(doc.text);
    const apiKey = dashScopeKey();
    // From here on there are two texts: script is what the user wrote in plain form and is kept
    // for the history, text is what is sent, either as SSML or with the markup taken out.
    const text = ssmlMode ? scriptToSsml(script, doc.ssmlParams) : withoutMarkup(script);
    // The key is checked only once script and voice are in order, so the user sees one problem at
    // a time.
    const problem = problemOf(script, text, doc) ?? keyProblem(apiKey);
    if (problem) return run.fail(problem);
    const mode = modeOf(model);
    // Outside the instruct mode, and for an empty instruction, this is undefined rather than false
    // or an empty string.
    const said = (mode === 'instruct' && instructionOf(doc)) || undefined;
    const { rate, pitch, volume } = doc;

    await run.start(
      async orders => {
        // The same values describe the order and make up the request, so the two can't differ; the
        // key is added to the request alone.
        const params = {
          text,
          model,
          enableTimestamp,
          voiceId: voice,
          enableSsml: ssmlMode,
          instruction: said,
          // The markup says the same of itself.
          ...(!ssmlMode && { rate, pitch, volume, languageHints: [...languageHints] }),
        };
        // Keeps the sliders and languages even when markup left them out of the order, so that
        // applyHistory can restore the page's settings.
        const config = {
          subMode: mode,
          bodyText: script,
          instructText: said,
          languageHints,
          ssmlMode,
          rate,
          pitch,
          volume,
          ssmlParams: doc.ssmlParams,
        };
        const entry = { text, voiceName: voice, provider: 'cosyvoice-tts', seg: model } as const;
        return orderSpeech<TimedSpeech>(orders, params, async ({ order }) => {
          const { audioUrl, words } = await cosyVoiceProvider.generateSpeech({ ...params, apiKey, order });
          // The end of the last word serves as the duration. Without words, or with an empty list,
          // it is 0.
          const duration = words?.at(-1)?.end_time ?? 0;
          const timestamps = words && { text: script, timestamps: words, duration };
          return {
            result: { audioUrl, timestamps },
            entry: { ...entry, config: { ...config, timestamps }, page: 'audio-gen' },
            file: { filename: `cosyvoice-${voice.replace(/[^\w-]/g, '_')}-${Date.now()}.mp3` },
          };
        });
      },
      failureOf(model, { mode: 'cosyvoice-tts', voice, text: script }),
      { isOwnKey: true },
    );
  }

  // Later lines win: the defaults come first, then the stored fields, then text, voice and choice.
  // The choice is worked out from the stored sentence, as the config holds no choice itself.
  const applyHistory: ApplyHistory = request => {
    const { config = {}, text, voiceName } = request;
    return bringBack(request, { document, run, generate }, doc => {
      // An empty name counts as none and keeps the current voice, whereas an empty text does
      // replace the current one, as only undefined is tested there.
      const voice = voiceName || doc.voice;
      return {
        // A speech without them was read plainly.
        instructText: '',
        ssmlParams: {},
        ...storedFields(initial(), config),
        text: text === undefined ? doc.text : scriptBodyOf({ text, config }),
        voice,
        instructChoice: choiceOf(voice, config.instructText),
      };
    });
  };

  return { model, document, run, generate, applyHistory };
}

export type CosySpeech = ReturnType<typeof createCosySpeech>;

/** A script with markup can't be sent in pieces, so DashScope's own count is its limit. */
export const markedLength = (script: string, params: SsmlParams): number =>
  script.trim() ? dashScopeLength(scriptToSsml(plainScript(script), params)) : 0;

/**
 * Answers the first problem found, or undefined if the text may go out. Both texts are tested,
 * since a script that isn't blank can leave nothing to send once its markup is gone.
 */
function problemOf(script: string, text: string, { voice, ssmlMode }: CosyDoc): string | undefined {
  if (!script.trim() || !text.trim() || !voice) return '请输入文本并选择音色';
  const count = countScriptChars(text);
  if (count > cosyLimit) return `文本长度超过限制（${count}/${cosyLimit} 字符）`;
  // Plain text counts as 0 here and passes the next line at any length, because it can be sent in
  // pieces. For SSML a Chinese character counts twice, so ten of them already make 20; a length
  // equal to the limit still passes.
  const length = ssmlMode ? dashScopeLength(text) : 0;
  if (length <= speechPieceLimit) return undefined;
  return `SSML 文本不能分段发送，最多 ${speechPieceLimit} 字符（一个汉字算 2 个），当前 ${length}；请缩短文本或关闭 SSML`;
}

/**
 * The engine switch and the page take their history and document from these same objects, so undo
 * acts on what the page shows.
 */
export const cosySpeech: Record<CosyVoiceModel, CosySpeech> = {
  'cosyvoice-v3-flash': createCosySpeech('cosyvoice-v3-flash'),
  'cosyvoice-v3-plus': createCosySpeech('cosyvoice-v3-plus'),
};
