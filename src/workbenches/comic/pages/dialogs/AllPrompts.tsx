import { ScrollText } from 'lucide-react';
import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { Modal } from '@/kit/overlays/Modal';
import { useComicWorkbench } from '../../editor/comicState';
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

export function AllPromptsButton({ pages }: { pages: readonly ComicPage[] }) {
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <Button variant="ghost" size="sm" iconLeft={<ScrollText />} onClick={() => setOpen(true)}>
        全部提示词
      </Button>
      <Modal open={isOpen} scrimClosable width={680} title="生图提示词" onClose={() => setOpen(false)}>
        <ul className={styles.prompts}>
          {pages.map((page, index) => (
            <PromptRow key={page.id} page={page} position={index + 1} />
          ))}
        </ul>
      </Modal>
    </>
  );
}
