import { expect, test } from 'vitest';
import { onWindowEvent } from '@/common/windowEvents';
import { answerQuestions } from '@/kit/dialogs/confirmDialog';
import '../events';
import type { LayerResplitRequest } from '../requests';
import type { LayerStack } from '../stack/records';
import { layersNodeData } from '../stack/stack';
import { layersRetry } from './requests';

const stack = (status: LayerStack['status']): LayerStack => ({
  version: 1,
  source: { image: 'asset://a', width: 10, height: 10 },
  layers: [],
  status,
});

test('a failed split is asked for again as it was, and a finished one is split anew only after a question', async () => {
  const answers = ['cancel', 'confirm'] as const;
  let asked = 0;
  const requests: (string | undefined)[] = [];
  const stopAnswering = answerQuestions(({ settle }) => settle(answers[asked++] ?? 'cancel'));
  const stop = onWindowEvent('orvex_layer_resplit_request', ({ entry }: LayerResplitRequest) =>
    requests.push(entry),
  );
  layersRetry.retry?.('n', layersNodeData(stack('error')));
  for (const _ of answers) layersRetry.retry?.('n', layersNodeData(stack('ready')));
  await expect.poll(() => requests).toEqual(['error-card', 'side-panel']);
  expect(asked).toBe(2);
  stopAnswering();
  stop();
});
