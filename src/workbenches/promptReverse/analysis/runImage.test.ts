import { startGateways } from '@tests/builders/gateways';
import { orderDevice } from '@tests/builders/orderBook';
import sharp from 'sharp';
import { expect, it, vi } from 'vitest';
import { requestTextCompletion } from '@/models/text/requestTextCompletion';
import { buildPromptReverseConfig } from '../config/config';
import type { PromptReverseOptions } from '../records';
import { runImage } from './runImage';

vi.mock('@/platform/telemetry/trackEvent');

const gateways = startGateways();

it('writes the prompt of a picture, and pays for its analysis once when the writing fails', async () => {
  const size = { width: 120, height: 160 };
  const jpeg = sharp({ create: { ...size, channels: 3, background: '#c03030' } }).jpeg();
  const options: PromptReverseOptions = {
    sceneMode: 'general',
    targetModel: 'seedream',
    subtitlesEnabled: false,
  };
  const imageDataUrl = `data:image/jpeg;base64,${(await jpeg.toBuffer()).toString('base64')}`;
  const send = vi.fn(requestTextCompletion);
  const { book } = orderDevice().openPage();
  const { signal } = new AbortController();
  const run = () =>
    book.during({ id: 'picture' }, { signal }, orders =>
      runImage(
        {
          imageDataUrl,
          ...size,
          options,
          cfg: buildPromptReverseConfig({ options }),
          signal,
          orders,
          onProgress() {},
        },
        { apiKey: gateways.key, apiEndpoint: gateways.address, send },
      ),
    );
  send.mockImplementationOnce(requestTextCompletion).mockResolvedValueOnce('{"prompt":');
  await expect(run()).rejects.toMatchObject({ code: 'AI_RESPONSE_INVALID' });
  const { displayText, analysis, models } = await run();
  expect(displayText).toMatch(/^【原图画幅约束】画幅 120×160，比例 3:4，竖向构图/);
  expect(displayText).toContain('红色');
  expect(analysis).toMatchObject({ subtitles_enabled: false, source_geometry: { width: 120 } });
  expect(models.vision).toBe('gemini-3.1-pro-preview');
  expect(send).toHaveBeenCalledTimes(3);
});
