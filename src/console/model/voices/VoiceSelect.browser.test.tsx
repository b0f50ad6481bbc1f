/*
 * Opens the list in a real browser, types a search and presses keys, then checks which voice
 * `onChange` was given.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { VoiceSelect } from './VoiceSelect';

const options = ['阿哲', '小满', '小雨'].map(label => ({ value: label, label }));

// The first arrow only enters the list: after "小" it lands on 小满, and the second goes on to 小雨.
// Without a search it lands on the chosen leading option, so the second reaches 阿哲.
test.each([
  ['小', '{Enter}', '小满'],
  ['小', '{ArrowDown}{Enter}', '小满'],
  ['小', '{ArrowDown}{ArrowDown}{Enter}', '小雨'],
  ['没有', '{ArrowDown}{Enter}', undefined],
  ['', '{ArrowDown}{ArrowDown}{Enter}', '阿哲'],
])('after a search for "%s", the keys %s choose %s', async (query, keys, chosen) => {
  const onChange = vi.fn();
  await render(
    <VoiceSelect
      ariaLabel="音色"
      value=""
      options={options}
      leadingOption={{ value: '', label: '默认音色' }}
      onChange={onChange}
      searchable
    />,
  );
  await page.getByRole('button', { name: '音色' }).click();
  await userEvent.keyboard(query + keys);
  expect(onChange.mock.calls).toEqual(chosen ? [[chosen]] : []);
});
