import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { TextModelPopover } from './TextModelPopover';
import { textModelFor, useTextModelChoice } from './textModelChoice';

const onRun = vi.fn();

function Polish({ label }: { label: string }) {
  const choice = useTextModelChoice('speechPolish');
  return (
    <TextModelPopover
      label={label}
      onRun={onRun}
      {...choice}
      modelLabel="润色模型"
      modelAriaLabel="润色用的文本模型"
      actionLabel={`开始${label}`}
    />
  );
}

const button = (name: string) => page.getByRole('button', { name, exact: true });

test('one popover is open at a time, keeps its choice for the next one, and starts the work', async () => {
  await render(
    <section role="dialog" tabIndex={-1} aria-label="配音" style={{ display: 'grid', gap: 300 }}>
      <Polish label="润色" />
      <Polish label="缩写" />
    </section>,
  );
  await button('润色').click();
  await userEvent.unhover(button('润色'));
  await button('缩写').click();
  await expect.element(button('开始润色')).not.toBeInTheDocument();

  const usual = textModelFor('speechPolish');
  await button('润色用的文本模型').click();
  await page.getByRole('menuitemradio').last().click();
  expect(textModelFor('speechPolish')).not.toBe(usual);
  expect(textModelFor('avatarNaming')).toBe(usual);

  await button('开始缩写').click();
  expect(onRun).toHaveBeenCalledOnce();
  expect(document.activeElement?.getAttribute('aria-label')).toBe('配音');
  await expect.element(button('开始缩写')).not.toBeInTheDocument();
});
