import { useState } from 'react';
import { Modal } from '@/kit/overlays/Modal';
import { useComicWorkbench, useScopedComic } from '../../editor/comicState';
import { inPageOrder } from '../../project/comicProject';
import { currentComic } from '../../project/patch';
import type { ComicPage } from '../../records';
import { pagePromptOf } from '../queue/drawPage';
import styles from './dialogs.module.css';

/** A page's prompt, which is put together only when the user wants to read it. */
function PromptRow({ page, position }: { page: ComicPage; position: number }) {
  const { nodeId } = useComicWorkbench();
  const [isOpen, setOpen] = useState(false);
  return (
    <li>
      <button type="button" aria-expanded={isOpen} onClick={() => setOpen(!isOpen)}>
        <span className={styles.position}>{position}</span>第 {page.pageNo} 页生图提示词
        <span className={styles.toggle}>{isOpen ? '▴ 收起' : '▾ 展开'}</span>
      </button>
      {isOpen && (
        <pre className={styles.prompt}>
          {pagePromptOf(page, currentComic(nodeId)) || '（该页尚无提示词——生成或编辑分镜后自动拼装）'}
        </pre>
      )}
    </li>
  );
}

export function AllPrompts({ onClose }: { onClose(): void }) {
  const pages = useScopedComic(comic => comic.pages);
  return (
    <Modal open scrimClosable width={680} title="生图提示词" onClose={onClose}>
      <ul className={styles.prompts}>
        {inPageOrder(pages).map((page, index) => (
          <PromptRow key={page.id} page={page} position={index + 1} />
        ))}
      </ul>
    </Modal>
  );
}
