import type { Frame } from 'playwright';
import { button } from './steps';
import type { Studio } from './studio';

type OnPage = Pick<Studio, 'page'>;

export const cutWorkbench = ({ page }: OnPage) =>
  page.getByRole('region', { name: '剪辑工作台', exact: true });

/** One of the editor's four panels. */
export const cutPanel = (editor: Frame, name: '素材面板' | '预览面板' | '属性面板' | '时间线面板') =>
  editor.getByRole('region', { name, exact: true });

/** The open editor's frame, once it shows its panels. Boxes of its elements are in the coordinates of `page.mouse`. */
export async function cutFrame(studio: OnPage): Promise<Frame> {
  const editor = await (await cutWorkbench(studio).locator('iframe').elementHandle())?.contentFrame();
  if (!editor) throw new Error('The video editor is not open.');
  await cutPanel(editor, '时间线面板').waitFor();
  return editor;
}

/** From the canvas into the editor. The media nodes that are selected come along. */
export async function openCut(studio: OnPage): Promise<Frame> {
  await button(studio, '剪辑').click();
  return cutFrame(studio);
}

/** Back to the canvas. Fails when the editor stays, or the studio has to ask. */
export async function closeCut(studio: OnPage): Promise<void> {
  await button(studio, '关闭剪辑工作台').click();
  await cutWorkbench(studio).waitFor({ state: 'detached' });
}

export const chooseAssetTab = (editor: Frame, name: string) =>
  editor.getByRole('navigation', { name: '素材分类' }).getByRole('button', { name, exact: true }).click();

/** The export button of the bar above the frame. */
export const requestExport = (studio: OnPage) =>
  cutWorkbench(studio).getByRole('button', { name: '导出', exact: true }).click();

export const cutToast = (editor: Frame, text: string | RegExp) =>
  editor.locator('[data-toast]').filter({ hasText: text });
