import { practiceKey as apiKey } from '@sandbox/site/state';
import { startGateways } from '@tests/builders/gateways';
import { order } from '@tests/builders/paidOrder';
import { expect, test } from 'vitest';
import { cosyVoiceProvider } from '@/models/providers/registry';
import { type InstructMode, systemInstructConfig, systemInstruction, usualInstruct } from './instructions';

startGateways();

test('every instruction that the panel can build is understood by its voice', async () => {
  const refused: string[] = [];
  for (const [voiceId, { options, scenes = [], roles = [], identities = [] }] of Object.entries(
    systemInstructConfig,
  )) {
    const words = [
      ...scenes.map(scene => ({ scene })),
      ...roles.map(role => ({ role })),
      ...identities.map(identity => ({ identity })),
      {},
    ];
    for (const mode of Object.keys(options) as InstructMode[]) {
      const instructions = new Set(
        words.map(word => systemInstruction(voiceId, { ...usualInstruct, mode, ...word })),
      );
      for (const instruction of instructions) {
        await cosyVoiceProvider
          .generateSpeech({ text: '早', apiKey, order, voiceId, instruction })
          .catch(error => refused.push(`${instruction} ${error.message}`));
      }
    }
  }
  expect(refused).toEqual([]);
  const unknown = { text: '早', apiKey, order, voiceId: 'longanyang', instruction: '你正在进行故事讲解。' };
  await expect(cosyVoiceProvider.generateSpeech(unknown)).rejects.toThrow('428');
});
