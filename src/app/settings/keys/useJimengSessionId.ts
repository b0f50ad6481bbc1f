/*
 * Keeps a draft of the session id apart from the stored one, and writes the store on save and on a
 * confirmed deletion. The draft is filled from the store once, at mount, so both have to be
 * emptied together when the id is deleted.
 */
import { useState } from 'react';
import { useApiConfigStore } from '@/account/apiConfig';
import { confirmDialog } from '@/kit/dialogs/confirmDialog';
import { toast } from '@/kit/dialogs/toast';
import { useFlash } from '@/kit/useFlash';

/** The session of Jimeng's web site, which its automation runs under. */
export function useJimengSessionId() {
  const { jimengSessionId, setJimengSessionId } = useApiConfigStore.getState();
  const [localJimengSessionId, setLocalJimengSessionId] = useState(jimengSessionId);
  const [jimengSaved, markSaved] = useFlash(2000);
  return {
    localJimengSessionId,
    setLocalJimengSessionId,
    jimengSaved,
    handleSaveJimengSessionId() {
      // Text of blanks only counts as empty, and the id is stored without surrounding blanks.
      if (!localJimengSessionId.trim()) return toast.warning('请输入 SESSION_ID');
      setJimengSessionId(localJimengSessionId.trim());
      markSaved();
    },
    async handleClearJimengSessionId() {
      const message = '确定删除已保存的即梦 SESSION_ID 吗？';
      if (!(await confirmDialog({ title: '删除 SESSION_ID', message, confirmLabel: '删除' }))) return;
      setJimengSessionId('');
      setLocalJimengSessionId('');
    },
  };
}
