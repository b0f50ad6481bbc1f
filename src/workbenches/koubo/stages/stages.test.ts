import { production } from '@tests/builders/kouboProduction';
import { expect, test, vi } from 'vitest';
import { TaskFailedError } from '@/models/tasks/taskFailedError';
import { changedKoubo, createKouboState, withStage } from '../model/state';
import { clampSubtitleEdit } from '../steps/clampSubtitleEdit';
import { alignSubtitlesToScript } from './alignSubtitles';
import { planVoiceSegments } from './avatar/segments';
import { runKouboStage } from './runner';
import { runKouboSubtitleStage } from './subtitleStage';
import { runKouboVoiceStage } from './voiceStage';

const script = { text: '第一句。第二句。', title: '第一句', source: 'manual' } as const;
const written = () =>
  changedKoubo(createKouboState(), {
    stages: withStage(createKouboState().stages, 'script', { status: 'done', output: script }),
  });

function voiceServices(waits: (taskId: string) => Promise<string>) {
  const orderSpeech = vi.fn(async () => `task-${orderSpeech.mock.calls.length}`);
  return {
    orderSpeech,
    awaitSpeech: waits,
    measure: async () => 12,
    read: async () => new Blob(),
    keep: async () => 'asset://voice.mp3',
    keepSound: async () => '',
  };
}

test('a voice is ordered once: after an outage, a stop and a closed studio the same task is asked for', async () => {
  const node = production(written());
  const services = voiceServices(async () => {
    throw new Error('网络不可用');
  });
  await runKouboVoiceStage(node.run(), services);
  expect(node.state.stages.voice).toMatchObject({ status: 'error', error: '网络不可用', taskId: 'task-1' });

  const stop = new AbortController();
  const waiting = runKouboVoiceStage(node.run(stop.signal), {
    ...services,
    awaitSpeech: () => new Promise(() => {}),
  });
  await vi.waitFor(() => expect(node.state.stages.voice.status).toBe('running'), 10_000);
  stop.abort();
  await waiting;
  expect(node.state.stages.voice).toMatchObject({ status: 'error', taskId: 'task-1' });

  await runKouboVoiceStage(node.run(), { ...services, awaitSpeech: async () => 'https://cdn/voice.mp3' });
  expect(node.state.stages.voice).toMatchObject({
    status: 'done',
    output: { audioUrl: 'asset://voice.mp3', durationSec: 12 },
  });
  expect(node.state.stages.voice.taskId).toBeUndefined();
  expect(services.orderSpeech).toHaveBeenCalledTimes(1);
});

test('a task that has failed is forgotten, and another text is ordered anew', async () => {
  const node = production(written());
  const failed = voiceServices(async () => {
    throw new TaskFailedError('内容违规');
  });
  await runKouboVoiceStage(node.run(), failed);
  expect(node.state.stages.voice.taskId).toBeUndefined();
  expect(node.state.stages.voice.lastTaskId).toBe('task-1');

  const offline = voiceServices(async () => {
    throw new Error('断网');
  });
  await runKouboVoiceStage(node.run(), offline);
  const text = { ...script, text: '另一段。' };
  const run = {
    ...node.run(),
    state: changedKoubo(node.state, { stages: withStage(node.state.stages, 'script', { output: text }) }),
  };
  await runKouboVoiceStage(run, offline);
  expect(offline.orderSpeech).toHaveBeenCalledTimes(2);
});

test('a failure keeps what was made before', async () => {
  const node = production(written());
  await runKouboStage('script', node.run(), async () => {
    throw new Error('Bearer sk-abcdefghijklmnop1234 被拒绝');
  });
  expect(node.state.stages.script).toMatchObject({ status: 'error', output: script });
  expect(node.state.stages.script.error).not.toContain('sk-abcdef');
});

test('a long voice is cut into equal parts that the service takes', () => {
  for (const total of [58.02, 116, 173.92, 200.4, 464]) {
    const parts = planVoiceSegments(total);
    for (const { durationSec } of parts) expect(durationSec).toBeGreaterThan(20);
    for (const { durationSec } of parts) expect(durationSec).toBeLessThanOrEqual(58);
    expect(parts.at(-1)?.end).toBe(total);
    expect(parts.slice(1).every((part, at) => part.start === parts[at]?.end)).toBe(true);
  }
  expect(() => planVoiceSegments(465)).toThrow('7 分钟');
});

const heard = (...texts: string[]) => texts.map((text, at) => ({ start: at * 2, end: at * 2 + 2, text }));

test('subtitles have the words that were written, at the times that were heard', () => {
  const text = '大家好，我是小林。\n今天讲「三件事」，都很重要！第一件：早睡。';
  const { segments, aligned } = alignSubtitlesToScript(
    heard('大家好我是小琳', '今天讲三件事', '都很重要', '第一件早睡'),
    text,
  );
  expect(aligned).toBe(true);
  expect(segments.map(line => line.text)).toEqual([
    '大家好，我是小林。',
    '今天讲「三件事」，',
    '都很重要！',
    '第一件：早睡。',
  ]);
  const short = alignSubtitlesToScript(heard('早睡好', '我', '也这么想'), '早睡好我，也这么想');
  expect(short.segments.map(line => line.text)).toEqual(['早睡好', '我，', '也这么想']);
  expect(alignSubtitlesToScript(heard('hello world again'), 'Hello  world,\nagain.').segments[0]?.text).toBe(
    'Hello world, again.',
  );
});

const english = [
  'The colour is lovely.',
  'Today I will show you 3 tools.',
  'Shipping from Tavrel is free, worldwide.',
  'Don’t miss it!',
];
const chinese = ['今天讲三件好物。', '这款只要299元，', '全国包邮！', '它支持Wi-Fi。', '马上下单。'];

test.each([
  ['colour', 'color', english],
  ['3', 'three', english],
  ['Tavrel', 'Tavrell', english],
  ['299', '二百九十九', chinese],
  ['Wi-Fi', 'wifi', chinese],
  ['下单', '下蛋', chinese],
])('"%s" is heard as "%s", and every line is still its own', (written, said, sentences) => {
  const lines = Array.from({ length: 40 }, (_, at) => sentences[(at * at) % sentences.length] ?? '');
  // Half of them are heard in two parts.
  const parts = lines.flatMap((line, at) => {
    const middle = /(?<=^.{5,}) |(?<=^[^a-z]{3})(?=[^a-z]{3})/.exec(line)?.index;
    return at % 2 && middle ? [line.slice(0, middle), line.slice(middle).trim()] : [line];
  });
  const { segments } = alignSubtitlesToScript(
    heard(...parts.map(line => line.replaceAll(written, said))),
    lines.join(sentences === english ? ' ' : ''),
  );
  expect(segments.map(({ text }) => text)).toEqual(parts);
});

test.each([
  ['empty-asr', heard(), '文案'],
  ['empty-script', heard('文案'), '……'],
  ['length-mismatch', heard('只有这一句话'), '只有这一句话，后面还有很长很长的一段没有说出来'],
  ['low-similarity', heard('一二三四五六'), '甲乙丙丁戊己'],
])('a script that was not said stays out: %s', (reason, recognised, text) => {
  expect(alignSubtitlesToScript(recognised, text)).toEqual({ segments: recognised, aligned: false, reason });
});

const closing = { start: 20, end: 23, text: '谢谢观看' };

test.each([
  ['dates', '2026年12月29日上午10:30开播', '二零二六年十二月二十九日上午十点半开播'],
  ['traditional characters', '这款电饭锅让饭变得松软', '這款電飯鍋讓飯變得鬆軟'],
  ['a last word that is misheard', '想要的朋友马上下单', '想要的朋友馬上下蛋'],
  [
    'an other script by now',
    '想要的朋友马上下单',
    '想要的朋友马上下单',
    '一段完全不一样的新文案，还没有配音。',
  ],
])(
  'a synthesised voice has its own words as captions, and no others: %s',
  (_name, words, spoken, other = '') => {
    const said = `大家好！${words}。`;
    const { segments } = alignSubtitlesToScript([...heard('大家好', spoken), closing], other || said, said);
    expect(segments.map(({ text }) => text)).toEqual(['大家好！', `${words}。`]);
  },
);

test('lines of a recording that run into each other are shown one after the other, and keep their times', async () => {
  const recorded = { audioUrl: 'asset://me.mp3', origin: 'upload', durationSec: 9 } as const;
  const node = production(
    changedKoubo(createKouboState(), {
      stages: withStage(written().stages, 'voice', { status: 'done', output: recorded }),
    }),
  );
  const spoken = [
    { start: 0, end: 5, text: '这里说的完全是别的事情' },
    { start: 3.5, end: 12, text: '谢谢观看' },
  ];
  const transcribe = async () => ({ segments: spoken }) as never;
  await runKouboSubtitleStage(node.run(), { read: async () => new Blob(), transcribe });
  const { segments = [], isOtherText } = node.state.stages.subtitle.output ?? {};
  expect(segments.map(({ start, end }) => [start, end])).toEqual([
    [0, 3.5],
    [3.5, 9],
  ]);
  expect(isOtherText).toBe(true);
  expect(clampSubtitleEdit(spoken, 1, { text: '再见' }, 9)[1]).toEqual({ ...spoken[1], text: '再见' });
});
