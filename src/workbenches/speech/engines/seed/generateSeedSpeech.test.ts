/*
 * Checks that `generateSeedSpeech` pays with the key handed over by the order, not with the key of
 * whoever is logged in when the service is called.
 */
import { expect, test, vi } from 'vitest';
import { useAuthState } from '@/account/authState';
import { synthesizeSeedAudio } from '@/models/speech/seedAudio';
import { generateSeedSpeech } from './generateSeedSpeech';
import { seedSpeechInput } from './speech/compose';
import { initialSeedSpeech, seedSpeechRun } from './speech/document';

vi.mock('@/account/apiConfig', async original => ({
  ...(await original<object>()),
  // The key of the account now logged in; it would turn up in the call if the order's payment were
  // passed over.
  getParloApiKey: () => 'key-b',
}));
// Failing here ends the speech once its arguments are recorded, before anything is stored.
vi.mock('@/models/speech/seedAudio', async original => ({
  ...(await original<object>()),
  synthesizeSeedAudio: vi.fn(() => Promise.reject(new Error('enough'))),
}));

test('a speech is paid by the account that has ordered it, whoever logs in while its references are sent up', async () => {
  useAuthState.setState({ isAuthenticated: true });
  const orders = {
    order: (_: unknown, { send }: { send(payment: object): unknown }) => send({ apiKey: 'key-a' }),
  };
  // Swallows that failure, so that the test gets as far as its expectation.
  const start = vi.fn(make => make(orders).catch(() => {}));
  await generateSeedSpeech(
    { ...seedSpeechRun, start },
    seedSpeechInput({ ...initialSeedSpeech(), text: '早' }, []),
  );
  expect(synthesizeSeedAudio).toHaveBeenCalledWith(expect.objectContaining({ apiKey: 'key-a' }));
});
