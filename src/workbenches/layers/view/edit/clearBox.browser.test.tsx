import { expect, test } from 'vitest';
import { render } from 'vitest-browser-react';
import { coversCanvas } from '@/kit/covers/covers';
import { ClearBox } from './ClearBox';

test('the panel of a layer shows its price beside what lies over the canvas', async () => {
  const { getByTestId } = await render(
    <>
      <div ref={coversCanvas('rail')} style={{ position: 'fixed', inset: '0 0 0 auto', width: 100 }} />
      <div style={{ position: 'fixed', top: 50, right: 40 }}>
        <ClearBox>
          <div data-testid="panel" style={{ width: 200, height: 80 }} />
        </ClearBox>
      </div>
    </>,
  );
  const panel = () => getByTestId('panel').element().getBoundingClientRect();
  await expect.poll(() => window.innerWidth - panel().right).toBe(108);
});
