import { useId, useState } from 'react';
import { withoutUndefined } from '@/canvas/model/nodeData';
import { Button } from '@/kit/controls/Button';
import { TextArea } from '@/kit/controls/TextArea';
import { useDraft } from '@/kit/drafts';
import { Modal } from '@/kit/overlays/Modal';
import { Banner } from '@/kit/status/Banner';
import { useComicWorkbench } from '../../editor/comicState';
import { type PageEditDraft, pageEditDraft, pageEditPlace } from '../../project/pageEdit';
import type { ComicPage } from '../../records';
import { savePageEdit } from '../pageActions';
import styles from './dialogs.module.css';

const fields: readonly { name: keyof PageEditDraft; label: string; rows: number }[] = [
  { name: 'scene', label: '场景', rows: 2 },
  { name: 'focus', label: '画面重点', rows: 2 },
  { name: 'composition', label: '构图', rows: 2 },
  { name: 'narration', label: '旁白', rows: 2 },
  { name: 'dialogue', label: '对白', rows: 2 },
  { name: 'emotion', label: '情绪', rows: 2 },
  { name: 'prompt', label: '补充提示词', rows: 5 },
];

/** What the user may change about a page before it is drawn again. His words outlast a reload, and a logout elsewhere. */
export function StoryboardEdit({ page, onClose }: { page: ComicPage; onClose(): void }) {
  const { nodeId } = useComicWorkbench();
  // Texts that he hasn't touched follow the page, as when somebody in it is renamed.
  const [typed, setTyped, settle] = useDraft<Partial<PageEditDraft>>(pageEditPlace(nodeId, page.id), {});
  const [found] = useState(typed);
  const texts = pageEditDraft(page);
  const draft = { ...texts, ...typed };
  const id = useId();
  function end() {
    settle();
    onClose();
  }
  return (
    <Modal
      open
      scrimClosable
      width={640}
      title="编辑分镜"
      initialFocus="textarea"
      // Escape gives up what was typed since, and no words that were found here.
      onClose={typed === found ? onClose : end}
      footer={
        <>
          <Button variant="secondary" onClick={end}>
            取消
          </Button>
          <Button onClick={() => savePageEdit(nodeId, page, draft) && end()}>保存</Button>
        </>
      }
    >
      <p className={styles.note}>改动后该页标「待重新生成」（成图缩略保留）</p>
      <div className="cx-stack">
        {Object.keys(found).length > 0 && (
          <Banner variant="warn">上次的改动未保存，生成时仍用原来的内容</Banner>
        )}
        <div className={styles.fields}>
          {fields.map(({ name, label, rows }) => (
            <label
              className="cx-stack cx-near cx-second"
              key={name}
              htmlFor={`${id}-${name}`}
              data-wide={rows > 2 || undefined}
            >
              {label}
              <TextArea
                id={`${id}-${name}`}
                rows={rows}
                value={draft[name]}
                onChange={text =>
                  setTyped(now =>
                    withoutUndefined({ ...now, [name]: text === texts[name] ? undefined : text }),
                  )
                }
              />
            </label>
          ))}
        </div>
      </div>
    </Modal>
  );
}
