import { beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import { render } from 'vitest-browser-react';
import { useAuthState } from '@/account/authState';
import { GlobalToastHost } from '@/kit/dialogs/GlobalToastHost';
import { useProjectLists } from '@/projects/lists/projectLists';
import type { ProjectListEntry } from '@/storage/projects/records';
import { ProjectHome, type ProjectHomeProps } from './ProjectHome';
import { RecycleBinModal } from './recycleBin/RecycleBinModal';

beforeEach(() => localStorage.clear());

const project = (name: string): ProjectListEntry => ({
  id: name,
  name,
  lastModified: 0,
  nodeCount: 0,
  systemId: '',
});

async function showHome(names: string[]) {
  const props = {
    projects: names.map(project),
    trashed: [],
    onCreateProject: vi.fn(),
    onOpenProject: vi.fn(),
    onDeleteProject: vi.fn(),
    onRenameProject: vi.fn(),
    onSetProjectCover: vi.fn(),
    onImportProject: vi.fn(),
    onRestoreProject: vi.fn(),
    onPurgeProject: vi.fn(),
    onEmptyRecycleBin: vi.fn(),
    onLogIn: vi.fn(),
  } satisfies ProjectHomeProps;
  const screen = (
    <>
      <ProjectHome {...props} />
      <GlobalToastHost />
    </>
  );
  return { props, ...(await render(screen)) };
}

const card = (name: string) => page.getByRole('listitem', { name, exact: true });
const action = (name: string, label: string) => card(name).getByRole('button', { name: label });

test('a press on a card opens it, a press on its actions or its name field does not', async () => {
  const { props } = await showHome(['短片', '海报']);
  await action('短片', '重命名').click();
  const field = page.getByLabelText('项目名称');
  await field.click();
  await userEvent.keyboard('x{Escape}');
  await card('海报').click();
  expect(props.onRenameProject).not.toHaveBeenCalled();
  expect(props.onOpenProject.mock.calls).toEqual([['海报']]);

  card('短片').element().focus();
  await userEvent.keyboard('{Enter}');
  expect(props.onOpenProject).toHaveBeenLastCalledWith('短片');
});

test('a new name is trimmed and told; the same name changes nothing', async () => {
  const { props } = await showHome(['短片']);
  for (const [typed, calls] of [
    [' 短片 ', []],
    [' 长片 ', [['短片', '长片']]],
  ] as const) {
    await action('短片', '重命名').click();
    await page.getByLabelText('项目名称').fill(typed);
    await userEvent.keyboard('{Enter}');
    expect(props.onRenameProject.mock.calls).toEqual(calls);
  }
  await expect.element(page.getByText('已重命名')).toBeVisible();
});

test('a list that wasn’t read is no empty one', async () => {
  const { props } = await showHome([]);
  await page.getByRole('button', { name: '登录', exact: true }).last().click();
  await page.getByRole('button', { name: '创建新项目' }).click();
  expect(props.onLogIn).toHaveBeenCalledTimes(2);
  useAuthState.setState({ currentUser: { apiId: 7 } as never });
  onTestFinished(() => useAuthState.setState({ currentUser: undefined }));
  await expect.element(page.getByText('加载中…')).toBeVisible();
  useProjectLists.setState({ reading: 'failed' });
  await expect.element(page.getByText('项目列表暂时读取不到')).toBeVisible();
  expect(page.getByText('0 个项目').elements()).toEqual([]);
  useProjectLists.setState({ reading: 'read' });
  await expect.element(page.getByText('还没有项目')).toBeVisible();
});

test('a new project is created once, however impatient the user is', async () => {
  useAuthState.setState({ currentUser: { apiId: 7 } as never });
  onTestFinished(() => useAuthState.setState({ currentUser: undefined }));
  useProjectLists.setState({ reading: 'read' });
  const { props } = await showHome([]);
  await page.getByRole('button', { name: '创建第一个项目' }).click();
  const name = page.getByLabelText('项目名称');
  await name.fill('短片');
  // Both presses go to the field: a slow second one would otherwise open the next dialog from the focused button.
  const field = name.element();
  for (const key of ['Enter', 'Enter']) {
    field.dispatchEvent(new KeyboardEvent('keydown', { key, bubbles: true }));
    await new Promise(requestAnimationFrame);
  }
  await page.getByRole('button', { name: '创建第一个项目' }).click();
  await page.getByRole('button', { name: '创建', exact: true }).dblClick();
  expect(props.onCreateProject.mock.calls).toEqual([['短片'], ['']]);
});

test('a deleted project leaves first; two in a row are both deleted, also when the home is left', async () => {
  const { props, unmount } = await showHome(['短片', '海报']);
  // In one turn with the look at the callback: a real click may take longer than the leaving.
  (action('短片', '删除').element() as HTMLElement).click();
  expect(props.onDeleteProject).not.toHaveBeenCalled();
  await action('海报', '删除').click();
  await unmount();
  await expect.poll(() => props.onDeleteProject.mock.calls).toEqual([['短片'], ['海报']]);
});

test('sort, view and fold outlast the page; a search without a match offers the way back', async () => {
  const first = await showHome(['甲', '乙']);
  await page.getByTitle('降序（点击改升序）').click();
  await page.getByRole('button', { name: '列表' }).click();
  await page.getByRole('button', { name: '展开首屏' }).click();
  await first.unmount();

  await showHome(['甲', '乙']);
  await expect.element(page.getByTitle('升序（点击改降序）')).toBeVisible();
  await expect.element(page.getByRole('button', { name: '列表' })).toHaveAttribute('aria-pressed', 'true');
  await expect.element(page.getByRole('button', { name: '收起首屏' })).toBeVisible();

  await page.getByPlaceholder('搜索项目…').fill('丙');
  await expect.element(page.getByText('0 个匹配项目')).toBeVisible();
  await page.getByRole('button', { name: '清空搜索' }).first().click();
  await expect.element(card('甲')).toBeVisible();
});

test('a project is deleted for good by two presses on the same button within a moment, and by no double click', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  onTestFinished(() => void vi.useRealTimers());
  const onPurge = vi.fn();
  const trashed = ['甲', '乙'].map(name => ({ ...project(name), deletedAt: Date.now() }));
  const nothing = vi.fn();
  await render(
    <RecycleBinModal
      open
      trashed={trashed}
      onClose={nothing}
      onRestore={nothing}
      onPurge={onPurge}
      onEmpty={nothing}
    />,
  );
  const button = (name: string) =>
    page.getByRole('listitem').filter({ hasText: name }).getByTitle('彻底删除（不可找回）');
  const purge = (name: string) => button(name).click();
  await button('甲').dblClick();
  await purge('乙');
  await purge('甲');
  vi.advanceTimersByTime(2600);
  await purge('甲');
  expect(onPurge).not.toHaveBeenCalled();
  await purge('甲');
  expect(onPurge.mock.calls).toEqual([['甲']]);
});
