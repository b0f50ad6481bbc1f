/*
 * Drives the feature buttons and their panels in a browser, with a host that keeps the choices in
 * state and mocks that record what is stored or appended to the prompt. The tests cover where the
 * focus goes when a panel closes, how a prefix and suffix pair relates to its preset, and the way
 * of a favourite from choosing to sharing. `show` connects the marketplace and starts the option
 * sources before rendering, and registers both to be undone when the test ends.
 */
import { fakePlaza } from '@tests/builders/plaza';
import { useRef, useState } from 'react';
import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { GlobalConfirmHost } from '@/kit/dialogs/GlobalConfirmHost';
import { GlobalToastHost } from '@/kit/dialogs/GlobalToastHost';
import { customOptionsManager } from '@/storage/services';
import { connectConsoleNeighbours } from '../neighbours';
import { FeatureButtonsRow } from './FeatureButtonsRow';
import { useConsolePanels } from './panels/useConsolePanels';
import type { PlazaClient } from './plaza';
import { noChoices, type OptionChoices } from './records';
import { startOptionSources } from './sources/optionSources';

const onStore = vi.fn();
const onAppendPrompt = vi.fn();

/**
 * Merges each change into the choices as a real owner would. One input is the prompt that panels
 * return the focus to; the other is a place to type elsewhere.
 */
function Host({ kept }: { kept: OptionChoices }) {
  const promptInputRef = useRef<HTMLInputElement>(null);
  const panels = useConsolePanels({ promptInputRef, autoFocusOnMount: false });
  const [choices, setChoices] = useState(kept);
  return (
    <div style={{ position: 'fixed', bottom: 0 }}>
      <FeatureButtonsRow
        panels={panels}
        choices={choices}
        onStore={onStore}
        onAppendPrompt={onAppendPrompt}
        onChange={change => setChoices({ ...choices, ...change })}
      />
      <input ref={promptInputRef} aria-label="正文" />
      <input aria-label="别处" />
      <GlobalConfirmHost />
      <GlobalToastHost />
    </div>
  );
}

/**
 * Without a marketplace the row has no favourites. It is connected before the sources start, as
 * the neighbour's contract asks.
 */
async function show(plaza: PlazaClient | null = null, kept: OptionChoices = noChoices) {
  await page.viewport(1000, 700);
  onTestFinished(connectConsoleNeighbours({ plaza }));
  onTestFinished(startOptionSources());
  await render(<Host kept={kept} />);
}

/**
 * Exact names keep 删除 from matching 删除预设. The last match is taken because a confirm dialog's
 * button can share its name with the one that opened it.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true }).last();
const field = (name: string) => page.getByRole('textbox', { name });
const panel = (name: string) => page.getByRole('region', { name });

async function press(...names: string[]) {
  for (const name of names) await button(name).click();
}

/**
 * The host has to be hovered first to bring up its corner actions.
 */
async function pressInCorner(host: string, action: string) {
  await button(host).hover();
  await press(action);
}

// Some assertions compare whole call lists, so no call may carry over from an earlier test.
beforeEach(() => {
  localStorage.clear();
  vi.clearAllMocks();
});

test('closing a panel goes back to the prompt, unless the user types elsewhere', async () => {
  await show();
  await press('风格');
  await expect.element(page.getByRole('tab', { name: '自定义' })).toBeVisible();
  // With no marketplace connected, neither the favourites tab nor the composition button may
  // exist.
  expect([page.getByRole('tab', { name: '收藏' }).query(), button('构图').query()]).toEqual([null, null]);
  await field('别处').click();
  await expect.element(panel('风格库')).not.toBeInTheDocument();
  await expect.element(field('别处')).toHaveFocus();

  // The camera panel stays open when another field is clicked, and saving it then moves the focus
  // to the prompt.
  await press('相机');
  await field('别处').click();
  await press('保存');
  await expect.element(field('正文')).toHaveFocus();
});

test('each choice is kept at once; the pair follows its edited preset, also after a restart, and outlives it', async () => {
  // The pair arrives as a kept choice, as after a restart, and equals the preset created below. No
  // press selects that preset, so editing it can change the pair only because the two match.
  await show(null, { ...noChoices, prefixSuffix: { prefixPrompt: '杰作', suffixPrompt: '' } });
  await press('前后缀', '新建预设');
  await field('前缀内容').fill('杰作');
  await field('预设名称').fill(' 海报 ');
  // An Enter during composition only confirms a word in the input method. It must not submit the
  // form, so the name field is still there for the click that follows.
  const confirmWord = new KeyboardEvent('keydown', { key: 'Enter', isComposing: true, bubbles: true });
  field('预设名称').element().dispatchEvent(confirmWord);
  await field('预设名称').click();
  await userEvent.keyboard('{Enter}');

  await pressInCorner('海报', '编辑预设');
  // One character over the 60 that the panel shows, so the panel cuts the text with an ellipsis
  // while the stored choice keeps all 61.
  await field('前缀内容').fill('长'.repeat(61));
  await press('保存');
  await pressInCorner('海报', '删除预设');
  await press('删除');
  await expect.element(button('海报')).not.toBeInTheDocument();
  await expect.element(panel('前后缀设置')).toHaveTextContent(`前「${'长'.repeat(60)}…」`);

  // Exactly one call: creating and deleting the preset store nothing, and only the edit changes
  // the pair.
  expect(onStore.mock.calls).toEqual([
    [{ prefixSuffix: { prefixPrompt: '长'.repeat(61), suffixPrompt: '' } }],
  ]);
  await press('清除选择');
  expect(onStore.mock.lastCall).toEqual([{ prefixSuffix: noChoices.prefixSuffix }]);

  // A menu choice is stored without pressing save, together with the untouched camera settings.
  await press('相机', '焦距');
  await page.getByRole('menuitemradio', { name: '35mm', exact: true }).click();
  expect(onStore.mock.lastCall).toEqual([
    { cameraSettings: { ...noChoices.cameraSettings, focalLength: '35mm' } },
  ]);
});

test('a favourite is chosen, imported, shared, and handed in again after a rejection', async () => {
  const plaza = fakePlaza();
  // The first favourite is complete but has a video as its cover, the second lacks a prompt, and
  // the third belongs to compositions.
  plaza.listFavorites.mockResolvedValue([
    {
      id: 'f',
      type_slug: 'style',
      title: '水彩',
      prompt: ' 晕染 ',
      template_id: 't',
      cover_url: 'https://a.test/b.mp4#t=1',
    },
    { id: 'blank', type_slug: 'style', title: '空' },
    { id: 'c', type_slug: 'composition', title: '三分法', prompt: '三分构图' },
  ]);
  // The work that the new share is matched with is already rejected, so the reason shows right
  // after sharing.
  plaza.listMyPlazaWorks.mockResolvedValue({
    items: [{ id: 'shared', review_status: 'rejected', reject_reason: '太短' }],
  });
  await show(plaza);
  await expect.element(button('运镜库')).toBeDisabled();
  await press('构图', '三分法');
  // A composition goes into the prompt as text instead of being stored as a choice.
  expect(onAppendPrompt.mock.calls).toEqual([['三分构图']]);

  await press('风格');
  await page.getByRole('tab', { name: '收藏' }).click();
  await expect.element(page.getByRole('button', { name: /正文缺失/ })).toBeDisabled();
  await press('水彩');
  // A favourite style is stored by its id, not by its prompt.
  expect(onStore.mock.calls).toEqual([[{ style: 'f' }]]);
  await page.getByRole('button', { name: '编辑' }).first().click();
  await press('添加到自定义');

  await pressInCorner('水彩', '分享到广场');
  // Sharing asks first, and cancelling must send nothing.
  await press('取消');
  expect(plaza.createPlazaTemplate).not.toHaveBeenCalled();
  await pressInCorner('水彩', '分享到广场');
  await press('分享到广场');
  await expect.element(page.getByTitle('已驳回：太短')).toBeVisible();
  // The imported preset remembers both the template it came from and the one it was shared as.
  expect(customOptionsManager.readAll()).toMatchObject([
    { sourceTemplateId: 't', sharedTemplateId: 'shared' },
  ]);
  // The fallback keeps the destructuring from throwing when nothing was sent, so the assertion
  // below reports the failure.
  const [payload] = plaza.createPlazaTemplate.mock.lastCall ?? [];
  // The video address does not go out as a cover, and the prompt is sent trimmed.
  expect(payload).toMatchObject({
    type_id: 3,
    cover_url: null,
    chain: { nodes: [{ data: { name: '水彩', prompt: '晕染' } }] },
  });
  expect(payload).not.toHaveProperty('intro');

  // Only the next call fails, and its message must reach the user.
  plaza.resubmitPlazaTemplate.mockRejectedValueOnce(new Error('广场维护中'));
  await pressInCorner('水彩', '重新提交审核');
  await press('重新提交审核');
  await expect.element(page.getByText('广场维护中')).toBeVisible();
  // Handing in again reuses the shared id and the same payload instead of creating a second
  // template.
  expect(plaza.resubmitPlazaTemplate.mock.calls).toEqual([['shared', payload]]);
});
