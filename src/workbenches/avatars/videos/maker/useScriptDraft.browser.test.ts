import { expect, test } from 'vitest';
import { renderHook } from 'vitest-browser-react';
import { createKouboState, kouboFields, withStage } from '../../../koubo/model/state';
import { handBackScript, useScriptDraft } from './useScriptDraft';

const script = (text: string, isRewritten?: true) =>
  ({ text, title: text, titleAuto: true, source: 'manual', isRewritten }) as const;

function openMaker(id: string) {
  const { stages } = createKouboState();
  const withText = (text: string) => withStage(stages, 'script', { status: 'done', output: script(text) });
  return renderHook((text?: string) =>
    useScriptDraft({ id, avatarId: 'anna' }, text ? withText(text) : stages),
  );
}

test('a script outlives its window until it is spoken, also one that was rewritten after that', async () => {
  const first = await openMaker('a');
  await first.act(() => first.result.current.setText('初稿'));
  await first.rerender('改写');
  expect(first.result.current).toMatchObject({ text: '改写', replaced: '初稿' });
  await first.act(() => first.result.current.swapBack());
  const { take } = first.result.current;
  await first.unmount();
  const second = await openMaker('b');
  expect(second.result.current.text).toBe('初稿');
  await second.unmount();
  take(script('再改', true));
  take(script('三改', true));
  const third = await openMaker('c');
  expect(third.result.current).toMatchObject({ text: '三改', replaced: '初稿' });
  await third.act(() => void third.result.current.handOver());
  expect(third.result.current.text).toBe('');
});

test('the title of a voice that is picked belongs to its film, and not to the next one', async () => {
  const titled = (title: string) => ({ ...script(title), title, titleAuto: false });
  const { stages } = createKouboState();
  const job = { id: 'f', avatarId: 'cleo' };
  const maker = await renderHook((title?: string) => {
    const spoken = title && withStage(stages, 'script', { output: titled(title) });
    return useScriptDraft(job, spoken ? withStage(spoken, 'voice', { status: 'done' }) : stages);
  });
  for (const title of ['春季新品上市', '夏季新品上市']) {
    await maker.act(() => maker.result.current.pick(titled(title)));
    await maker.rerender(title);
    expect(maker.result.current.title).toBe(title);
  }
  const next = await renderHook(() => useScriptDraft({ ...job, id: 'g' }, stages));
  expect(next.result.current.title).toBe('');
});

test('what was corrected after the voice was made, and not spoken, is there for the next film', async () => {
  const spoken = withStage(
    withStage(createKouboState().stages, 'script', { output: script('说过的') }),
    'voice',
    {
      status: 'done',
    },
  );
  const job = { id: 'd', avatarId: 'bea' };
  const data = kouboFields({ ...createKouboState(), stages: spoken });
  const maker = await renderHook(() => useScriptDraft(job, spoken));
  handBackScript({ ...job, data });
  const next = () => renderHook(() => useScriptDraft({ ...job, id: 'e' }, createKouboState().stages));
  expect((await next()).result.current.text).toBe('');
  await maker.act(() => maker.result.current.setText('改过的'));
  handBackScript({ ...job, data });
  expect((await next()).result.current.text).toBe('改过的');
});
