/*
 * Runs calls of `apiService` against the test gateways that `startGateways` provides, and checks
 * both what is sent and what comes back. `gateways.fail` prepares a set answer for a path, so it
 * has to be awaited before the call that should meet it. The text calls share one table of
 * protocols and must behave alike, streamed or whole. The voice calls follow a voice from creation
 * to removal, then look at how errors and timeouts are reported.
 */
import { startGateways } from '@tests/builders/gateways';
import { describe, expect, it, vi } from 'vitest';
import { installationAddresses } from '@/common/installation';
import { platformHost } from '@/platform/platformHost';
import { order } from '../../../tests/builders/paidOrder';
import { apiService } from './apiService';

const gateways = startGateways();

describe('text models', () => {
  const messages = [
    { role: 'system', content: '简短回答' },
    { role: 'user', content: '你好' },
  ] as const;
  // Keyed by the method of `apiService`; each entry holds a model and a part of the request body
  // to expect. With `anthropicMessages`, for example, the system message has to appear as
  // `system`.
  const protocols = {
    callGeminiNative: [
      'gemini-Thinking',
      { generationConfig: { thinkingConfig: {}, maxOutputTokens: 28_240 } },
    ],
    anthropicMessages: ['claude-opus-4-6', { system: '简短回答', max_tokens: 1000 }],
    openaiResponses: ['gpt-5.4', {}],
    chatCompletion: ['deepseek-v3.2', { messages }],
  } as const;

  it.each(Object.entries(protocols))(
    'are asked with %s, whole or piece by piece',
    async (name, [model, body]) => {
      // The spy only records: requests still reach the gateway, and the body can be read
      // afterwards.
      const sent = vi.spyOn(globalThis, 'fetch');
      const ask = apiService[name as keyof typeof protocols];
      const heard: string[] = [];
      const request = { apiKey: gateways.key, order, model, messages };
      const streamed = await ask({ ...request, stream: true, onUpdate: text => heard.push(text) });
      expect(JSON.parse(String(sent.mock.calls[0]?.[1]?.body))).toMatchObject(body);
      sent.mockRestore();
      // More than five updates show that the text arrived in pieces. The last one has to equal the
      // whole answer, so updates carry the text so far, not just the new piece.
      expect(heard.length).toBeGreaterThan(5);
      expect(heard.at(-1)).toBe(streamed);
      expect(streamed).toContain('> 你好');
      expect(await ask(request)).toContain('> 你好');
    },
  );

  it.each(Object.entries(protocols))('fail when nothing is said: %s', async (name, [model]) => {
    await gateways.fail({ path: '/v1', kind: 'nonsense', times: 2 });
    const ask = apiService[name as keyof typeof protocols];
    const answer = ask({ apiKey: gateways.key, order, model, messages, stream: true });
    await expect(answer).rejects.toThrow('请检查端点和模型是否匹配');
  });

  it('can be served in another place, and need a key', async () => {
    const apiEndpoint = installationAddresses().arkBase;
    const request = {
      apiKey: gateways.key,
      order,
      model: 'm',
      messages,
      apiEndpoint,
      apiPath: '/chat/completions',
    };
    expect(await apiService.chatCompletion(request)).toContain('> 你好');
    // The path of the latest request proves that `apiEndpoint` and `apiPath` were joined.
    expect((await gateways.requests()).at(-1)?.path).toBe('/ark/api/v3/chat/completions');
    await expect(apiService.chatCompletion({ ...request, apiKey: '' })).rejects.toThrow(
      '还没有可用的 API Key',
    );
  });
});

it('a provider that makes one picture at a time says so', async () => {
  const request = { apiKey: gateways.key, order, model: 'midjourney-v6', prompt: '猫' };
  await expect(apiService.startGptImageBatchTask(request)).rejects.toThrow('不支持原生批量出图');
});

describe('Kling’s voices', () => {
  it('are made from a recording, waited for, listed and removed', async () => {
    const url = 'https://a.test/voice.mp3';
    // Stands in for the platform's upload and answers with a fixed address, so the test needs no
    // storage.
    const upload = vi.fn(async () => ({ success: true as const, url, objectKey: 'k', bucket: 'b' }));
    const { http } = platformHost;
    http.uploadToTos = upload;
    const audioFile = new File(['x'], 'voice.mp3', { type: 'audio/mpeg' });
    const voice = { apiKey: gateways.key, voiceName: '旁白', audioFile };
    const { data } = await apiService.createKlingCustomVoice(voice);
    expect(upload).toHaveBeenCalledWith(expect.objectContaining({ filename: 'voice.mp3' }));

    const outcome = await apiService.pollKlingVoiceTask(data.task_id, gateways.key);
    // The id of the finished voice is that of its task, which is why the removal below can use
    // `task_id`.
    expect(outcome).toMatchObject({ success: true, voiceId: data.task_id });
    expect((await apiService.getKlingCustomVoices(gateways.key)).data).toHaveLength(1);
    await apiService.deleteKlingCustomVoice(gateways.key, data.task_id);
    expect((await apiService.getKlingCustomVoices(gateways.key)).data).toHaveLength(0);
    expect((await apiService.getKlingOfficialVoices(gateways.key, 1, 2)).data).toHaveLength(2);
  });

  it('keep the signed addresses at which they can be heard', async () => {
    const body = { data: { trial_url: 'https://a.test/v.mp3?sign=0123456789abcdef' } };
    await gateways.fail({ path: '/kling', kind: 'status', status: 200, body, times: 1 });
    const { data } = await apiService.createKlingCustomVoice({ apiKey: gateways.key, voiceName: '旁白' });
    // An exact comparison: a `trial_url` that lost its `sign` parameter would fail.
    expect(data).toEqual(body.data);
  });

  it('that can’t be made say why', async () => {
    const create = () => apiService.createKlingCustomVoice({ apiKey: gateways.key, voiceName: '旁白' });
    const path = '/kling';
    // Limited to one call, so the next prepared failure meets the next `create`.
    await gateways.fail({ path, kind: 'status', status: 400, body: { message: '录音太短' }, times: 1 });
    await expect(create()).rejects.toThrow('API 错误: 录音太短');
    await gateways.fail({ path, kind: 'nonsense', status: 502, times: 1 });
    await expect(create()).rejects.toThrow('网络错误 (502): API 返回的是 HTML 页面而不是 JSON');
    // Creation rejects, whereas polling resolves with `success: false`, so callers have to look at
    // that field.
    expect(await apiService.pollKlingVoiceTask('unknown', gateways.key, 2)).toEqual({
      success: false,
      error: 'HTTP 404: Not Found',
    });
    const body = { data: { task_status: 'processing' } };
    // The task is to stay in processing, so polling must give up by itself; its error names task 7
    // so that the voice can be found later.
    await gateways.fail({ path, kind: 'status', status: 200, body });
    expect(await apiService.pollKlingVoiceTask('7', gateways.key, 3)).toEqual({
      success: false,
      error: '请求超时，请稍后在「我的音色」中查看任务ID: 7',
    });
  });
});
