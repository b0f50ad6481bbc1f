import { z } from 'zod';
import type { SandboxContext } from '../context';
import { checkBody, Refusal } from '../refusal';
import { fingerprint, json } from '../router';
import { requireKey } from '../submissions';

const folder = '/kling/v1/general';

const newVoice = z.strictObject({
  voice_name: z.string().min(1).max(20),
  voice_url: z.url().optional(),
  video_id: z.string().min(1).optional(),
});

const presets = ['genshin_vindi2', 'zhinen_xuesheng', 'tiyuxi_xuedi'];

/** The voices of Kling's videos: ready-made ones, and those that users make. */
export function addKlingVoiceRoutes({ router, site }: SandboxContext): void {
  const find = (id = '') => {
    const voice = site.klingVoices[id];
    if (!voice) throw new Refusal('voice: is unknown', 404, 'voice_not_found');
    return voice;
  };

  router.on(`GET ${folder}/presets-voices`, request => {
    requireKey(request);
    const size = Number(request.query.get('pageSize'));
    return json({ code: 0, data: presets.slice(0, size).map(id => ({ voice_id: id, voice_name: id })) });
  });
  router.on(`GET ${folder}/custom-voices`, request => {
    requireKey(request);
    return json({ code: 0, data: Object.values(site.klingVoices) });
  });
  // A new voice is ready when it is asked for the second time.
  router.on(`GET ${folder}/custom-voices/:id`, request => {
    requireKey(request);
    const voice = find(request.params.id);
    const isReady = voice.reads++ > 0;
    const result = isReady && { task_result: { voices: [voice] } };
    return json({ code: 0, data: { task_status: isReady ? 'succeed' : 'processing', ...result } });
  });
  router.on(`POST ${folder}/custom-voices`, request => {
    requireKey(request);
    const { voice_name } = checkBody(newVoice, request.json());
    const voice_id = fingerprint(voice_name, Date.now());
    site.klingVoices[voice_id] = { voice_id, voice_name, reads: 0 };
    return json({ code: 0, data: { task_id: voice_id, task_status: 'submitted' } });
  });
  router.on(`POST ${folder}/delete-voices`, request => {
    requireKey(request);
    const { voice_id } = checkBody(z.strictObject({ voice_id: z.string().min(1) }), request.json());
    delete site.klingVoices[find(voice_id).voice_id];
    return json({ code: 0, data: {} });
  });
}
