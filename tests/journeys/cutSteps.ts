import { readFile } from 'node:fs/promises';
import { basename } from 'node:path';
import { type GivenCut, sceneTracks } from '@tests/builders/cut';
import type { Frame } from 'playwright';
import type { MediaAsset } from '@/videoEditor/model/media';
import type { ProjectSettings } from '@/videoEditor/model/project';
import type { SceneTracks } from '@/videoEditor/model/tracks';
import type { MediaFile } from './mediaFiles';
import { button, openProjectWith } from './steps';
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

export interface CutContent extends Omit<GivenCut, 'id'> {
  /** By the id that each asset gets. The builders' clips play "film", "sound" and "picture". */
  media?: Record<string, MediaFile>;
}

/** Gives the open cut these media and exactly these tracks, with nothing to undo. */
export async function fillCut(
  editor: Frame,
  { media = {}, settings = {}, ...tracks }: CutContent,
): Promise<void> {
  for (const [id, { path }] of Object.entries(media)) {
    await editor.evaluate(
      ({ id, name, base64 }) =>
        TavrelCut?.addMedia(id, new File([Uint8Array.from(atob(base64), byte => byte.charCodeAt(0))], name)),
      { id, name: basename(path), base64: await readFile(path, 'base64') },
    );
  }
  await editor.evaluate(
    text => {
      if (!TavrelCut) throw new Error('The editor does not run on practice services.');
      const { project, timeline, command } = TavrelCut.editor;
      const { settings, tracks } = JSON.parse(text);
      project.updateSettings({ settings, pushHistory: false });
      timeline.updateTracks(tracks);
      command.clear();
    },
    JSON.stringify({ settings, tracks: sceneTracks(tracks) }),
  );
}

/** From a studio that has just started into the editor of a new project, filled as by `fillCut`. */
export async function openCutWith(
  studio: Pick<Studio, 'page' | 'folder'>,
  content: CutContent,
  name = '成片',
): Promise<Frame> {
  await openProjectWith(studio, { name, nodes: [] });
  const editor = await openCut(studio);
  await fillCut(editor, content);
  return editor;
}

/** The open cut as the editor holds it. */
export async function readCut(editor: Frame): Promise<CutState> {
  const text = await editor.evaluate(() => {
    if (!TavrelCut) throw new Error('The editor does not run on practice services.');
    const { project, timeline, media, command } = TavrelCut.editor;
    const { metadata, settings } = project.getActive();
    const assets = media.getAssets().map(({ file, url: _url, ...facts }) => ({ ...facts, size: file.size }));
    return JSON.stringify({
      name: metadata.name,
      settings,
      tracks: timeline.getTracks(),
      assets,
      canUndo: command.canUndo(),
    });
  });
  return JSON.parse(text);
}

interface CutState {
  name: string;
  settings: ProjectSettings;
  tracks: SceneTracks;
  assets: (Omit<MediaAsset, 'file' | 'url'> & { size: number })[];
  canUndo: boolean;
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
