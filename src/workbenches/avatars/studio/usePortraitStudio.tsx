import { useEffect, useState } from 'react';
import type { CanvasNode } from '@/canvas/model/records';
import { canvasImageChoices } from '@/library/picking/choices';
import { downloadMedium, notify, reasonOf, useMediumSaving } from '../library/avatarActions';
import { freeAvatarName, imageNameTaken, isImageNameTaken } from '../names';
import type { AvatarRecord, RestyleKind } from '../records';
import { restyleImageOf } from '../restyling';
import { emptyPortraitForm, listStudioModels } from './portraits/options';
import { formOfBatch, requestOfBatch, requestOfForm } from './portraits/requests';
import { studioRefusal } from './portraits/studioRefusal';
import type {
  AvatarPreset,
  PortraitBatch,
  PortraitForm,
  PortraitParams,
  PortraitRequest,
  StartOutcome,
  StudioImage,
} from './records';
import { avatarStudioStore, hostPortrait, openPortraits, startPortraits } from './services';
import { inRestyleOrder, restyleVocabulary } from './vocabulary/vocabulary';

/** The last new look of each digital human, until the window closes. */
type LastRestyles = Readonly<Record<string, string>>;

export type ResultsView = 'session' | 'history';

/** How the studio opens. */
interface Opening {
  /** Tells one opening from the next: the screen starts afresh. */
  key: number;
  form?: PortraitForm;
  view: ResultsView;
  /** Batches that were begun since, the newest first. */
  batchIds: readonly string[];
}

/** A picture that is to become a digital human. */
export interface UsedImage {
  url: string;
  batch?: PortraitBatch;
  studioImageId?: string;
}

interface PortraitStudioOptions {
  avatars: readonly AvatarRecord[];
  setView(view: 'studio' | 'restyle'): void;
  /** Absent without a canvas. */
  onInsertImage?(image: { url: string; name: string }): unknown;
  getCanvasNodes?(): readonly CanvasNode[];
  openCreateWithPreset(preset: AvatarPreset): void;
  onClose(): void;
}

/** "小雅" in other clothes is "小雅·服装". */
const restyledName = (
  { name }: AvatarRecord,
  kinds: readonly RestyleKind[],
  avatars: readonly AvatarRecord[],
) => {
  const change = inRestyleOrder(kinds)
    .map(kind => restyleVocabulary[kind].label)
    .join('');
  return freeAvatarName(
    change ? `${name}·${change}` : name,
    avatars.map(avatar => avatar.name),
  );
};

/** All that the window needs for the work with portraits. */
export function usePortraitStudio(options: PortraitStudioOptions) {
  const { avatars, setView, onInsertImage, getCanvasNodes, openCreateWithPreset, onClose } = options;
  const [models] = useState(listStudioModels);
  const [opening, setOpening] = useState<Opening>({ key: 0, view: 'session', batchIds: [] });
  const [restyleTarget, setRestyleTarget] = useState<AvatarRecord>();
  const [lastRestyles, setLastRestyles] = useState<LastRestyles>({});
  /** The last portrait that was used, with its description. */
  const [used, setUsed] = useState({ url: '', description: '' });
  useEffect(() => void openPortraits(), []);

  const saving = useMediumSaving();

  function run(request: PortraitRequest): StartOutcome {
    const message = studioRefusal(models);
    const outcome: StartOutcome = message ? { ok: false, message } : startPortraits(request);
    if (outcome.ok)
      setOpening(({ batchIds, ...same }) => ({ ...same, batchIds: [outcome.batchId, ...batchIds] }));
    return outcome;
  }

  function openStudio(form?: PortraitForm, view: ResultsView = 'session', batchId?: string) {
    setOpening(({ key }) => ({ key: key + 1, form, view, batchIds: batchId ? [batchId] : [] }));
  }

  function openRestyle(avatar: AvatarRecord) {
    const last = avatarStudioStore
      .batches()
      .filter(({ kind, sourceAvatarId }) => kind === 'restyle' && sourceAvatarId === avatar.id);
    const batch =
      last.find(({ id }) => id === lastRestyles[avatar.id]) ??
      last.find(({ id }) => avatarStudioStore.isRunning(id));
    if (batch) openStudio(formOfBatch(batch), 'session', batch.id);
    else setRestyleTarget(avatar);
    setView(batch ? 'studio' : 'restyle');
  }

  function restyle(
    avatar: AvatarRecord,
    order: { kinds: RestyleKind[]; description: string; params: PortraitParams },
  ): StartOutcome {
    const { kinds, description, params } = order;
    const refUrl = restyleImageOf(avatar);
    const form: PortraitForm = {
      description,
      params,
      ...(refUrl && { refUrl }),
      restyle: { sourceAvatarId: avatar.id, kinds },
    };
    const outcome = run(requestOfForm(form));
    if (outcome.ok) {
      setLastRestyles(known => ({ ...known, [avatar.id]: outcome.batchId }));
      setRestyleTarget(undefined);
      openStudio(form, 'session', outcome.batchId);
      setView('studio');
    }
    return outcome;
  }

  function takeImage({ url, batch, studioImageId }: UsedImage) {
    setUsed({ url, description: batch?.prompt ?? '' });
    if (batch?.kind !== 'restyle') {
      return openCreateWithPreset({ imageUrl: url, ...(studioImageId && { lineage: { studioImageId } }) });
    }
    const { sourceAvatarId, restyleKinds = [] } = batch;
    const source = avatars.find(({ id }) => id === sourceAvatarId);
    openCreateWithPreset({
      imageUrl: url,
      ...(source && { name: restyledName(source, restyleKinds, avatars), voiceId: source.voiceId }),
      lineage: {
        ...(sourceAvatarId && { sourceAvatarId }),
        ...(restyleKinds.length > 0 && { restyleKinds }),
      },
    });
  }

  async function insertImage(image: { url: string; name: string }) {
    try {
      // A canvas that takes nothing now says so itself.
      if ((await onInsertImage?.(image)) !== false) notify('已导入画布', 'success');
    } catch (error) {
      notify(`导入画布失败：${reasonOf(error)}`);
    }
  }

  async function remove(removal: Promise<void>, told = '') {
    try {
      await removal;
      if (told) notify(told, 'success');
    } catch (error) {
      notify(`删除失败：${reasonOf(error)}`);
    }
  }

  /** The portrait's lasting address. One whose upload has failed is uploaded now. */
  async function takePortrait(batch: PortraitBatch, index: number): Promise<void> {
    try {
      takeImage({ url: await hostPortrait(batch.id, index), batch });
    } catch (error) {
      notify(`转存失败：${reasonOf(error)}`);
    }
  }

  async function savePortrait(batch: PortraitBatch, index: number, name: string): Promise<boolean> {
    const url = await hostPortrait(batch.id, index);
    const { gender } = batch.params;
    const isSaved =
      (await avatarStudioStore.saveImage({ name, url, gender, batchId: batch.id })) !== undefined;
    if (isSaved) notify('已保存为人像图，可在「形象」中查看', 'success');
    return isSaved;
  }

  async function renameImage({ id }: Pick<StudioImage, 'id'>, name: string): Promise<void> {
    if (isImageNameTaken(name, avatarStudioStore.images(), id)) return notify(imageNameTaken);
    if (!(await avatarStudioStore.renameImage(id, name)))
      notify('改名失败：名字不能超过 20 个字，或本机存储写入被拒绝');
  }

  return {
    studioKey: opening.key,
    studioProps: {
      models,
      initialForm: opening.form ?? emptyPortraitForm(models),
      initialView: opening.view,
      sessionBatchIds: opening.batchIds,
      ...(getCanvasNodes && { getCanvasImages: () => canvasImageChoices(getCanvasNodes()) }),
      onGenerate: (form: PortraitForm) => run(requestOfForm(form)),
      onRegenerate: (batch: PortraitBatch) => run(requestOfBatch(batch)),
      onUseImage: takeImage,
      onUsePortrait: takePortrait,
      onSavePortrait: savePortrait,
      onRemoveImage: (id: string) => remove(avatarStudioStore.removeImage(id), '已删除'),
      onRemoveBatch: (id: string) => remove(avatarStudioStore.removeBatch(id)),
      ...(onInsertImage && { onInsert: (url: string) => insertImage({ url, name: '人像图' }) }),
      onDownload: (url: string, name = `人像图_${Date.now()}`) =>
        downloadMedium(url, `${name}.png`, '保存人像图'),
      onClose,
    },
    openStudio,
    openRestyle,
    restyleTarget,
    restyleProps: (avatar: AvatarRecord) => ({
      avatar,
      models,
      onSubmit: (order: Parameters<typeof restyle>[1]) => restyle(avatar, order),
      onClose,
    }),
    generateProps: (preset: AvatarPreset) => ({
      preset,
      description: preset.imageUrl === used.url ? used.description : '',
      onClose,
    }),
    ...(onInsertImage && { insertImage }),
    saveImageToLibrary: ({ url, name }: Pick<StudioImage, 'url' | 'name'>) =>
      saving.open({ url, type: 'image', name, category: '人物' }),
    saveImageDialog: saving.dialog,
    renameImage,
  };
}

export type PortraitStudio = ReturnType<typeof usePortraitStudio>;
