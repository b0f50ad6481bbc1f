/*
 * Runs the portrait studio and the restyle dialog in a real browser page and checks what the user
 * sees and which callbacks are called. The callbacks are mocks, so nothing is ordered, but
 * avatarStudioStore is the real one that the components import, shared by all tests here. One test
 * therefore fills it directly with begin, fill and settle, and another replaces its available
 * getter for a while. Elements are found by role and accessible name, which ties the tests to the
 * Chinese labels.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { answerQuestions } from '@/kit/dialogs/confirmDialog';
import { FeatureConfigProvider } from '@/platform/features/FeatureConfigProvider';
import type { AvatarRecord } from '../records';
import { PortraitStudioDialog, type PortraitStudioDialogProps } from './dialog/PortraitStudioDialog';
import { emptyPortraitForm, listStudioModels } from './portraits/options';
import { RestyleDialog } from './restyle/RestyleDialog';
import { avatarStudioStore } from './services';

/**
 * The exact match is needed: 生成 is also part of 再次生成 and 生成数字人.
 */
const button = (name: string) => page.getByRole('button', { name, exact: true });
const field = (name: string) => page.getByRole('textbox', { name, exact: true });
const wrapper = FeatureConfigProvider;
const models = listStudioModels();
const picture = `https://pictures.test/${'a'.repeat(8)}.png`;

beforeEach(() => page.viewport(1280, 800));

/**
 * Defaults in which every callback succeeds. The changes are spread last, so a test can replace
 * single props.
 */
function studioProps(changes: Partial<PortraitStudioDialogProps> = {}): PortraitStudioDialogProps {
  return {
    models,
    initialForm: emptyPortraitForm(models),
    initialView: 'session',
    sessionBatchIds: [],
    onGenerate: vi.fn(() => ({ ok: true, batchId: 'sb_1' }) as const),
    onRegenerate: vi.fn(() => ({ ok: true, batchId: 'sb_1' }) as const),
    onUseImage: vi.fn(),
    onUsePortrait: vi.fn(async () => {}),
    onSavePortrait: vi.fn(async () => true),
    onRemoveImage: vi.fn(async () => {}),
    onRemoveBatch: vi.fn(async () => {}),
    onDownload: vi.fn(async () => {}),
    onClose: vi.fn(),
    ...changes,
  };
}

test('a history that can not be read is not called empty', async () => {
  // Simulates a failed load while the list of batches is left as it is.
  const available = vi.spyOn(avatarStudioStore, 'available', 'get').mockReturnValue(false);
  await render(<PortraitStudioDialog {...studioProps({ initialView: 'history' })} />, { wrapper });
  await expect.element(page.getByText('暂时无法读取生成记录')).toBeVisible();
  // The store is shared with the tests below, which would otherwise see it as unavailable too.
  available.mockRestore();
});

test('words from the vocabulary join the description, and a double click orders once', async () => {
  const props = studioProps();
  await render(<PortraitStudioDialog {...props} />, { wrapper });
  await expect.element(button('生成')).toBeDisabled();
  await field('创意描述').fill('女主播');
  await button('人像词库').click();
  await expect.element(button('使用')).toBeDisabled();
  await button('皮肤纹理自然').click();
  // The second click neither removes the word nor adds it twice: the text expected below holds it
  // once.
  await button('皮肤纹理自然').click();
  await button('医生').click();
  await page.getByRole('tab', { name: '场景' }).click();
  await button('书房').click();
  // The words are listed in the order in which they were clicked, across the tabs.
  await expect.element(page.getByText('将加入：皮肤纹理自然，医生，书房')).toBeVisible();
  await button('使用').click();
  await expect.element(field('创意描述')).toHaveValue('女主播，皮肤纹理自然，医生，书房');
  // Two clicks reach the button in quick succession, and just one order may come of them.
  await userEvent.dblClick(button('生成'));
  expect(props.onGenerate).toHaveBeenCalledOnce();
});

test('a picture alone is used as it is; another one ends the new look of somebody else', async () => {
  // Marks the form as a restyle of avatar av_1, a mark that must not survive a change of picture.
  const restyle = { sourceAvatarId: 'av_1', kinds: ['outfit' as const] };
  const initialForm = { ...emptyPortraitForm(models), refUrl: picture, restyle };
  const props = studioProps({
    initialForm,
    getCanvasImages: () => [{ id: 'canvas-1', name: '合影', url: 'https://pictures.test/other.png' }],
  });
  await render(<PortraitStudioDialog {...props} />, { wrapper });
  await button('直接用这张').click();
  expect(props.onUseImage).toHaveBeenCalledWith({ url: picture, studioImageId: undefined });
  await button('移除参考图').click();
  await button('添加参考图').click();
  await page.getByRole('menuitem', { name: '从画布选' }).click();
  await button('合影').click();
  await field('创意描述').fill('换件衣服');
  await button('生成').click();
  // No restyle is listed here, so a call that still carried the one from initialForm would not
  // match.
  expect(props.onGenerate).toHaveBeenCalledWith({
    description: '换件衣服',
    refUrl: 'https://pictures.test/other.png',
    params: initialForm.params,
  });
});

test('the history tells why a picture is missing, and a batch is ordered again neither while it runs nor, where it may have been charged, unasked', async () => {
  const fields = { kind: 'compose', prompt: '讲书人', params: emptyPortraitForm(models).params } as const;
  const task = { taskId: 't', startedAt: 0, pollType: 'gateway-image', model: 'm' } as const;
  // Three cells: one still to come, one failed with an unclear charge, and one failed with a task
  // that can still be fetched. The call to begin also marks the batch as running.
  const { id } = avatarStudioStore.begin({
    ...fields,
    images: [
      {},
      { error: '没有收到结果，不确定是否已扣费' },
      { error: '登录提交任务的账号后继续生成。', task },
    ],
  });
  const props = studioProps({ initialView: 'history', onInsert: vi.fn() });
  await render(<PortraitStudioDialog {...props} />, { wrapper });
  await expect.element(page.getByText('不确定是否已扣费')).toBeVisible();
  // The batch has not been settled yet, so it can't be ordered again.
  await expect.element(button('再次生成')).toBeDisabled();
  // Cell 0 gets its picture and becomes the only one with tools, so the button names used below
  // are unambiguous within the batch.
  await avatarStudioStore.fill(id, 0, { url: picture });
  // Ends the run, which opens deleting and ordering again.
  await avatarStudioStore.settle(id);
  await button('插入画布').click();
  expect(props.onInsert).toHaveBeenCalledWith(picture);
  await button('存入数字人形象库').click();
  await field('人像图名字').fill('阿水');
  // Enter in the text field submits the form; no button is clicked.
  await userEvent.keyboard('{Enter}');
  await expect.element(field('人像图名字')).not.toBeInTheDocument();
  expect(props.onSavePortrait).toHaveBeenCalledWith(expect.objectContaining({ id }), 0, '阿水');
  // The first click merely opens the question, hence no call yet. The second, on a button of the
  // same name, confirms it.
  await button('删除').click();
  expect(props.onRemoveBatch).not.toHaveBeenCalled();
  // The question mentions the payment because cell 2 has a task but no url.
  await expect.element(page.getByRole('group', { name: /还没取回/ })).toBeVisible();
  await button('删除').click();
  // The mock removes nothing, so the batch remains for the steps that follow.
  expect(props.onRemoveBatch).toHaveBeenCalledWith(id);
  const answers = ['cancel', 'confirm'] as const;
  const asked: string[] = [];
  // push returns the new length, so the first question takes answers[0], cancel, and the second
  // answers[1], confirm. Further ones would be cancelled.
  const stop = answerQuestions(({ options, settle }) =>
    settle(answers[asked.push(options.message) - 1] ?? 'cancel'),
  );
  await button('再次生成').click();
  await expect.poll(() => asked.length).toBe(1);
  // The question was cancelled, so no order may have gone out.
  expect(props.onRegenerate).not.toHaveBeenCalled();
  await button('再次生成').click();
  await expect.poll(() => vi.mocked(props.onRegenerate).mock.calls.length).toBe(1);
  stop();
});

test('a new look: pose stands alone, tags write the sentence until the user does', async () => {
  const avatar: AvatarRecord = {
    id: 'av_1',
    name: '小雅',
    imageUrl: picture,
    voiceId: 'v',
    createdAt: 1,
    updatedAt: 1,
  };
  // Refuses the order, so that the dialog stays open and its message can be checked at the end.
  const onSubmit = vi.fn(() => ({ ok: false, message: '请先在设置中配置Parlo API Key' }) as const);
  await render(<RestyleDialog avatar={avatar} models={models} onSubmit={onSubmit} onClose={() => {}} />, {
    wrapper,
  });
  const kind = (name: string) => page.getByRole('checkbox', { name });
  await kind('服装').click();
  await kind('动作').click();
  // Choosing the pose has cleared the outfit, and the next two steps check the reverse.
  await expect.element(kind('服装')).not.toBeChecked();
  await kind('服装').click();
  await expect.element(kind('动作')).not.toBeChecked();
  await button('下一步').click();
  // There is no description yet.
  await expect.element(button('生成')).toBeDisabled();

  const text = field('造型描述');
  await button('随机试试').click();
  // The tags are random, so only the frame of the sentence is fixed: it begins with 穿 and ends
  // with a full stop.
  await expect.element(text).toHaveValue(expect.stringMatching(/^穿.+。$/));
  await button('旗袍').click();
  // The text is still the one the tags wrote, so a further tag rewrites it.
  await expect.element(text).toHaveValue(expect.stringContaining('旗袍'));
  // What no longer changes isn't asked for.
  await button('上一步').click();
  await kind('服装').click();
  await kind('背景').click();
  await button('下一步').click();
  // The old sentence described clothes, which are no longer among the chosen kinds.
  await expect.element(text).toHaveValue('');
  await button('上一步').click();
  await kind('背景').click();
  await kind('服装').click();
  await button('下一步').click();
  await text.fill('白色旗袍');
  await button('丝巾').click();
  // The text is now the user's own: the tag is chosen but leaves it alone.
  await expect.element(text).toHaveValue('白色旗袍');
  await button('白色').click();
  await button('生成').click();
  // On submitting, the chosen tags join the typed text, except for what it already says: 丝巾 is
  // added, while 白色 is not repeated.
  expect(onSubmit).toHaveBeenCalledWith(
    expect.objectContaining({ kinds: ['outfit'], description: '白色旗袍，丝巾' }),
  );
  await expect.element(page.getByText('请先在设置中配置Parlo API Key')).toBeVisible();
});
