import { useEffect, useState } from 'react';
import type { Log } from '@/common/log';
import { copyWithToast } from '@/kit/dialogs/copyWithToast';
import { toast } from '@/kit/dialogs/toast';
import {
  assetsLog,
  authorizeProjectShare,
  describeAuthorizationError,
  isAuthorizationUnavailable,
  readProjectAuthorization,
  shareLog,
} from './authorization';

/** Sends a consent; a failure is shown. */
export function useConsentWriter(log: Log, onAuthorized: () => void) {
  const [isWriting, setWriting] = useState(false);
  async function write(authorize: () => Promise<unknown>) {
    setWriting(true);
    await authorize().then(onAuthorized, error => {
      log.error('授权写口失败', error);
      toast.error(describeAuthorizationError(error));
    });
    setWriting(false);
  }
  return { isWriting, write };
}

/** Whoever has a project's id can ask for its name: the id is copied only once the user has agreed to that. */
export function useProjectIdCopy(systemId: string) {
  const [shareModalOpen, setShareModalOpen] = useState(false);
  const copy = () => void copyWithToast(systemId, '项目 ID 已复制');
  const { write } = useConsentWriter(shareLog, copy);

  async function requestCopy() {
    try {
      const { shareAuthorized, skipSharePrompt } = await readProjectAuthorization(systemId);
      if (shareAuthorized) return copy();
      if (skipSharePrompt) return write(() => authorizeProjectShare(systemId, false));
    } catch (error) {
      if (isAuthorizationUnavailable(error)) return copy();
      shareLog.warn('读授权状态失败（已降级为弹窗）', error);
    }
    setShareModalOpen(true);
  }
  const onCancelShare = () => setShareModalOpen(false);
  function onAuthorized() {
    onCancelShare();
    copy();
  }
  return { requestCopy, shareModalOpen, onAuthorized, onCancelShare };
}

type AssetsState = 'unknown' | 'authorized' | 'unauthorized';

/** For one project and one account: its owner mounts anew when either changes. */
export function useAssetAuthorization(systemId: string, enabled: boolean) {
  const [available, setAvailable] = useState(true);
  const [state, setState] = useState<AssetsState>('unknown');
  const [modalOpen, setModalOpen] = useState(false);
  useEffect(() => {
    if (!enabled || !systemId) return;
    readProjectAuthorization(systemId)
      .then(({ assetsAuthorized }) => setState(assetsAuthorized ? 'authorized' : 'unauthorized'))
      .catch(error => {
        if (isAuthorizationUnavailable(error)) return setAvailable(false);
        assetsLog.error('读授权状态失败', error);
        setState('unauthorized');
      });
  }, [systemId, enabled]);

  const onCancel = () => setModalOpen(false);
  function onAuthorized() {
    onCancel();
    setState('authorized');
  }
  const requestAuthorize = () => setModalOpen(state === 'unauthorized');
  return { available, state, modalOpen, requestAuthorize, onAuthorized, onCancel };
}

/** For a dialog that is mounted only while it shows. */
export interface ConsentModalProps {
  systemId: string;
  onAuthorized(): void;
  onCancel(): void;
}
