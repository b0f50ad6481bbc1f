/*
 * Lets the user choose up to two voices in a window. The choice is edited as a draft and reaches
 * the configuration only on confirm. The list joins the loaded voices with chosen ids that aren't
 * among them, and AddKlingVoice feeds its ids into the same draft.
 */
import { useCallback, useEffect, useState } from 'react';
import { useApiConfigStore } from '@/account/apiConfig';
import { Button } from '@/kit/controls/Button';
import { Checkbox } from '@/kit/controls/Checkbox';
import { useDraft } from '@/kit/drafts';
import { Modal } from '@/kit/overlays/Modal';
import { currentProject } from '@/projects/open/openProject';
import { Field } from '../controls/fields';
import type { ConfigProps } from '../records';
import { AddKlingVoice } from './AddKlingVoice';
import { type KlingVoice, loadKlingVoices, withVoice } from './klingVoiceList';
import styles from './video.module.css';

/** The voices with which a video's characters speak. Mounted while it is open. */
export function KlingVoiceManager({ config, setConfig, onClose }: ConfigProps & { onClose(): void }) {
  const apiKey = useApiConfigStore(account => account.tavrelApiKey);
  // The project's id is part of the key, so projects don't share a draft.
  const place = `kling-voices/${currentProject()?.id}`;
  const [chosen, setChosen, settle] = useDraft(place, config.klingVoiceIds);
  // Stays undefined until the first load is done, which tells loading from an empty list.
  const [voices, setVoices] = useState<KlingVoice[]>();
  // The void keeps the promise from being returned, as an effect may return only a clean-up
  // function. A changed key makes a new callback and so loads again.
  const reload = useCallback(() => void loadKlingVoices(apiKey).then(setVoices), [apiKey]);
  useEffect(reload, [reload]);

  // Until the voices have loaded, each chosen id counts as typed, so the choice is visible from
  // the start.
  const typed = chosen.filter(id => !voices?.some(voice => voice.id === id));
  const rows = [...typed.map(id => ({ id, name: '音色' })), ...(voices ?? [])];
  // Both footer buttons end here. The modal's own onClose doesn't, so it leaves the draft
  // unsettled.
  function end() {
    settle();
    onClose();
  }
  function confirm() {
    setConfig({ klingVoiceIds: chosen });
    end();
  }
  function addCreated(id: string) {
    // A created voice arrives after a wait, so it is added to the choice as it is by then, not as
    // it was when the order began.
    setChosen(ids => withVoice(ids, id));
    // The new voice has been stored by now; loading again shows it under its name.
    reload();
  }
  const footer = (
    <>
      <Button variant="ghost" onClick={end}>
        取消
      </Button>
      <Button onClick={confirm}>确定</Button>
    </>
  );
  return (
    <Modal open title="选择音色" width={480} onClose={onClose} footer={footer}>
      <div className="cx-column">
        <Field label={`我的音色 · 已选 ${chosen.length}/2`}>
          <div className={styles.voiceList}>
            {rows.map(({ id, name }) => (
              <Checkbox
                key={id}
                checked={chosen.includes(id)}
                onChange={isOn => setChosen(isOn ? withVoice(chosen, id) : chosen.filter(one => one !== id))}
                label={
                  <>
                    {name}
                    <small>{id}</small>
                  </>
                }
              />
            ))}
            {voices ? rows.length === 0 && '还没有音色，可在下方添加' : '加载中...'}
          </div>
        </Field>
        <AddKlingVoice apiKey={apiKey} onTyped={setChosen} onCreated={addCreated} />
      </div>
    </Modal>
  );
}
