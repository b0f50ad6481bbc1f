import { useState } from 'react';
import { openDocument } from '@/canvas/model/openDocument';
import { insertMedium } from '@/canvas/view/results/insertMedium';
import { errorMessage } from '@/common/errors';
import { maskSecrets } from '@/common/redact';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { toast } from '@/kit/dialogs/toast';
import { useSaveToLibraryDialog } from '@/library/saving/useSaveToLibraryDialog';
import { readAddressBlob } from '@/storage/media/assetBytes';
import { saveFileAs } from '@/storage/media/download/saveFileAs';
import type { OverlayProps } from '../../frame/records';
import { useAvatarRequest } from '../clips/useAvatarRequest';
import { isAvatarNameTaken, nameTakenMessage } from '../names';
import type { AvatarRecord } from '../records';
import { canRestyle } from '../restyling';
import { avatarLibrary, pendingClips, useAvatarLibraryState, useAvatars, usePendingClips } from '../services';
import { CreateAvatarFromPortraitDialog } from '../studio/create/CreateAvatarFromPortraitDialog';
import { PortraitStudioDialog } from '../studio/dialog/PortraitStudioDialog';
import type { AvatarPreset } from '../studio/records';
import { RestyleDialog } from '../studio/restyle/RestyleDialog';
import { usePortraitStudio } from '../studio/usePortraitStudio';
import { AvatarDetailDialog } from './dialogs/AvatarDetailDialog';
import { AvatarKindPicker } from './dialogs/AvatarKindPicker';
import { AvatarLibraryDialog } from './dialogs/AvatarLibraryDialog';
import { AvatarRequestDialog } from './dialogs/AvatarRequestDialog';
import { PendingClipDialog } from './dialogs/PendingClipDialog';
import { isMadeOfFilm } from './film/filmForm';
import { useVideoAvatarStudio } from './film/useVideoAvatarStudio';
import { VideoAvatarStudioDialog } from './film/VideoAvatarStudioDialog';

/** What is open above the library, one over the other. */
type View =
  | { kind: 'kinds' }
  | { kind: 'studio' }
  | { kind: 'restyle' }
  | { kind: 'video' }
  | { kind: 'request' }
  | { kind: 'create'; preset: AvatarPreset }
  | { kind: 'detail'; id: string }
  | { kind: 'pending'; id: string };

const notify = (text: string, kind?: 'success') => toast[kind ?? 'warning'](text);
const reasonOf = (error: unknown) => maskSecrets(errorMessage(error, '未知原因'));

/** The clip that a digital human speaks in, or its portrait. */
const mediumOf = ({ videoUrl, imageUrl }: AvatarRecord) =>
  videoUrl ? ({ kind: 'video', url: videoUrl } as const) : ({ kind: 'image', url: imageUrl } as const);

/** Stores a medium and puts it on the canvas. False when the canvas takes nothing now, which it says itself. */
async function placeOnCanvas(kind: 'image' | 'video', url: string, name: string): Promise<boolean> {
  const inserted = await insertMedium({
    kind,
    medium: url,
    feature: '数字人',
    origin: { origin: 'generated', channel: 'generate' },
    data: { name },
  });
  return inserted !== undefined;
}

async function importAvatar(avatar: AvatarRecord) {
  const { kind, url } = mediumOf(avatar);
  try {
    if (await placeOnCanvas(kind, url, avatar.name)) notify('已导入画布', 'success');
  } catch (error) {
    notify(`导入画布失败：${reasonOf(error)}`);
  }
}

async function downloadAvatar(avatar: AvatarRecord) {
  const { kind, url } = mediumOf(avatar);
  const [extension, type] = kind === 'video' ? ['mp4', 'video/mp4'] : ['png', 'image/png'];
  try {
    const saved = await saveFileAs(`${avatar.name}.${extension}`, () => readAddressBlob(url, type), {
      title: '保存数字人',
    });
    if (saved === 'saved') notify('已保存到本地', 'success');
  } catch (error) {
    notify(`下载失败：${reasonOf(error)}`);
  }
}

async function renameAvatar({ id }: AvatarRecord, name: string): Promise<boolean> {
  if (isAvatarNameTaken(name, avatarLibrary.list(), id)) {
    notify(nameTakenMessage);
    return false;
  }
  const isKept = await avatarLibrary.update(id, { name });
  if (!isKept) notify('改名失败：名字不能超过 20 个字，或本机存储写入被拒绝');
  return isKept;
}

async function deleteAvatar({ id }: AvatarRecord): Promise<boolean> {
  const isGone = await avatarLibrary.remove(id);
  if (!isGone) notify('删除失败：本机存储写入被拒绝，请稍后再试');
  return isGone;
}

function AvatarRequest({ onClose }: { onClose(): void }) {
  const { submit, ...request } = useAvatarRequest();
  return <AvatarRequestDialog {...request} onSubmit={text => void submit(text)} onClose={onClose} />;
}

/** The window of the digital humans: the library, and all that is made from there. Work goes on when it closes. */
export function AvatarLibraryHost({ onClose }: OverlayProps<unknown>) {
  const avatars = useAvatars();
  const jobs = usePendingClips();
  const { ready, available } = useAvatarLibraryState();
  const [views, setViews] = useState<readonly View[]>([]);
  const view = views.at(-1);

  const open = (next: View) => setViews(opened => [...opened, next]);
  const back = () => setViews(opened => opened.slice(0, -1));
  /** In place of the one that led there. */
  const goOn = (next: View) => setViews(opened => [...opened.slice(0, -1), next]);

  const saving = useSaveToLibraryDialog({
    onDone: ({ error }) =>
      error === undefined
        ? notify('已加入资产库', 'success')
        : notify(`加入资产库失败：${maskSecrets(error)}`),
  });
  const portraits = usePortraitStudio({
    avatars,
    setView: kind => goOn({ kind }),
    onInsertImage: ({ url, name }) => placeOnCanvas('image', url, name),
    getCanvasNodes: () => openDocument.nodes,
    openCreateWithPreset: preset => open({ kind: 'create', preset }),
    notify,
    onClose: back,
  });
  const films = useVideoAvatarStudio({ avatars, jobs });

  function restyle(avatar: AvatarRecord) {
    open({ kind: 'restyle' });
    portraits.openRestyle(avatar);
  }
  function remake(avatar: AvatarRecord, voiceId: string) {
    if (isMadeOfFilm(avatar)) {
      goOn({ kind: 'video' });
      void films.openRegenerate(avatar, voiceId);
      return;
    }
    const { name, originUrl = avatar.imageUrl, driver, motion, studioImageId, sourceAvatarId } = avatar;
    const lineage = { ...(studioImageId && { studioImageId }), ...(sourceAvatarId && { sourceAvatarId }) };
    goOn({ kind: 'create', preset: { imageUrl: originUrl, name, voiceId, driver, motion, lineage } });
  }
  async function askToDelete(avatar: AvatarRecord) {
    const wantsIt = await confirmDialog({
      title: '删除数字人',
      message: `确定删除「${avatar.name}」吗？已放到画布上的视频不受影响。`,
      confirmLabel: '删除',
      danger: true,
    });
    if (wantsIt && (await deleteAvatar(avatar))) back();
  }

  const detailed = view?.kind === 'detail' ? avatars.find(({ id }) => id === view.id) : undefined;
  const followed = view?.kind === 'pending' ? jobs.find(({ id }) => id === view.id) : undefined;
  const isOpen = (kind: View['kind']) => views.some(opened => opened.kind === kind);
  return (
    <>
      <AvatarLibraryDialog
        avatars={avatars}
        loading={!ready}
        unavailable={!available}
        createHint="用照片、一句话或一段视频"
        emptySubtitle="写一句话就能生成人像，也可以用自己的照片或视频；存成数字人后就能反复用它读文案"
        pending={jobs.filter(({ status }) => status !== 'done')}
        onCreate={() => open({ kind: 'kinds' })}
        onClose={onClose}
        onRequest={() => open({ kind: 'request' })}
        onOpenDetail={({ id }) => open({ kind: 'detail', id })}
        onRename={(avatar, name) => void renameAvatar(avatar, name)}
        onDelete={avatar => void deleteAvatar(avatar)}
        onImport={avatar => void importAvatar(avatar)}
        onRestyle={restyle}
        onSaveToLibrary={avatar => {
          const { kind: type, url } = mediumOf(avatar);
          saving.open({ url, type, name: avatar.name, category: '人物' });
        }}
        onDownload={avatar => void downloadAvatar(avatar)}
        onOpenPending={({ id }) => open({ kind: 'pending', id })}
        onDismissPending={({ id }) => void pendingClips.dismiss(id)}
        onRetryPending={({ id }) => void pendingClips.retry(id)}
      />
      {saving.dialog}
      {portraits.saveImageDialog}
      {view?.kind === 'kinds' && (
        <AvatarKindPicker
          onClose={back}
          onPick={kind => {
            if (kind === 'video') films.open();
            else portraits.openStudio();
            goOn({ kind: kind === 'video' ? 'video' : 'studio' });
          }}
        />
      )}
      {isOpen('studio') && <PortraitStudioDialog key={portraits.studioKey} {...portraits.studioProps} />}
      {view?.kind === 'restyle' && portraits.restyleTarget && (
        <RestyleDialog {...portraits.restyleProps(portraits.restyleTarget)} />
      )}
      {isOpen('video') && (
        <VideoAvatarStudioDialog
          studio={films}
          avatars={avatars}
          jobs={jobs}
          onOpenDetail={({ id }) => open({ kind: 'detail', id })}
          onDelete={avatar => void deleteAvatar(avatar)}
          onInsert={avatar => void importAvatar(avatar)}
          onDownload={avatar => void downloadAvatar(avatar)}
          onClose={back}
        />
      )}
      {view?.kind === 'create' && (
        <CreateAvatarFromPortraitDialog
          {...portraits.generateProps(view.preset)}
          onSubmit={order => {
            const id = pendingClips.start(order);
            setViews([{ kind: 'pending', id }]);
          }}
        />
      )}
      {detailed && (
        <AvatarDetailDialog
          key={detailed.id}
          avatar={detailed}
          onRename={name => renameAvatar(detailed, name)}
          onDelete={() => void askToDelete(detailed)}
          onRegenerateWithVoice={detailed.originUrl ? voiceId => remake(detailed, voiceId) : undefined}
          onRestyle={canRestyle(detailed) ? () => restyle(detailed) : undefined}
          onClose={back}
        />
      )}
      {followed && (
        <PendingClipDialog
          job={followed}
          onRetry={() => void pendingClips.retry(followed.id)}
          onClose={back}
        />
      )}
      {view?.kind === 'request' && <AvatarRequest onClose={back} />}
    </>
  );
}
