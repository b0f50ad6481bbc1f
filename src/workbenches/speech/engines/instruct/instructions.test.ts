import { practiceKey as apiKey } from '@sandbox/site/state';
import { startGateways } from '@tests/builders/gateways';
import { order } from '@tests/builders/paidOrder';
import { expect, test } from 'vitest';
import { cosyVoiceProvider } from '@/models/providers/registry';
import { systemChoices, systemInstructConfig, systemInstruction, usualInstruct } from './instructions';

startGateways();

test('every instruction that the panel can build is understood by its voice', async () => {
  const refused: string[] = [];
  for (const voiceId of Object.keys(systemInstructConfig)) {
    const choices = systemChoices(voiceId).filter(({ emotion }) => emotion === usualInstruct.emotion);
    for (const instruction of new Set(choices.map(choice => systemInstruction(voiceId, choice)))) {
      await cosyVoiceProvider
        .generateSpeech({ text: '早', apiKey, order, voiceId, instruction })
        .catch(error => refused.push(`${instruction} ${error.message}`));
    }
  }
  expect(refused).toEqual([]);
  const unknown = { text: '早', apiKey, order, voiceId: 'longanyang', instruction: '你正在进行故事讲解。' };
  await expect(cosyVoiceProvider.generateSpeech(unknown)).rejects.toThrow('428');
});
