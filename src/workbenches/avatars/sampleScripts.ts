import { getMiniMaxVoices } from '@/console/model/voices/providerVoices';
import { getVoiceCatalog } from '@/console/model/voices/voiceCatalog';

/** In characters, of a script that the user edits. */
const maxSampleScriptLength = 60;

/** Long enough for the lip-sync, which wants more than two seconds. */
const shortestLength = 14;

const chinese = '大家好，很高兴见到你。从今天起，你写下的每一句话，都由我来讲给大家听。';
const scripts: Record<string, string> = {
  粤语: '大家好，好高兴见到你。由今日开始，你写嘅每一句说话，都由我讲俾大家听。',
  英文: 'Hello, nice to meet you. Write it down, and I will say it.',
  日文: 'はじめまして。今日から、あなたの書いた言葉を、私がみなさんにお伝えします。',
  韩文: '안녕하세요, 만나서 반갑습니다. 오늘부터 당신의 글을 제가 전해 드릴게요.',
};

/** Slow voices say no more in a second. */
const spokenPerSecond = 3;

/**
 * The words of a sample clip: the line that the voice is known by, else one in its language. `maxSec` is
 * the longest speech that the driver takes.
 */
export function sampleScriptOf(voiceId: string, maxSec = Infinity): string {
  const voice = getMiniMaxVoices(getVoiceCatalog()).find(({ id }) => id === voiceId);
  const own = voice?.script;
  const longest = Math.min(maxSampleScriptLength, spokenPerSecond * maxSec);
  if (own && own.length >= shortestLength && own.length <= longest) return own;
  return scripts[voice?.langLabel ?? ''] ?? chinese;
}
