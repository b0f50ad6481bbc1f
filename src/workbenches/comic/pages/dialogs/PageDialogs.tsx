import { Modal } from '@/kit/overlays/Modal';
import { useComicWorkbench } from '../../editor/comicState';
import { currentComic } from '../../project/patch';
import type { ComicPage } from '../../records';
import { PageFeedback } from '../feedback/PageFeedback';
import { pagePromptOf } from '../queue/drawPage';
import styles from './dialogs.module.css';
import { PageHistory } from './PageHistory';
import { PagePreview } from './PagePreview';
import { StoryboardEdit } from './StoryboardEdit';

export type PageDialog = { pageId: string } & (
  | { kind: 'edit' | 'history' | 'feedback' }
  /** The page's prompt as it is now, or as it was for an earlier picture. */
  | { kind: 'prompt'; text?: string }
  /** The page's picture, or an earlier one. */
  | { kind: 'preview'; entryId?: string }
);

export interface PageDialogsProps {
  /** The open dialogs. The last one lies over the others. */
  opened: readonly PageDialog[];
  pages: readonly ComicPage[];
  onOpen(dialog: PageDialog): void;
  /** Closes the last dialog. */
  onClose(): void;
  onReplace(dialog: PageDialog): void;
}

interface DialogProps extends PageDialogsProps {
  dialog: PageDialog;
  page: ComicPage;
}

function PagePrompt({ page, text, onClose }: { page: ComicPage; text?: string; onClose(): void }) {
  const { nodeId } = useComicWorkbench();
  return (
    <Modal open scrimClosable width={640} title={`第 ${page.pageNo} 页 · 完整生图提示词`} onClose={onClose}>
      <p className={styles.note}>由分镜、角色设定和画风自动组成</p>
      <pre className={styles.prompt}>{text ?? pagePromptOf(page, currentComic(nodeId))}</pre>
    </Modal>
  );
}

function Dialog({ dialog, page, ...props }: DialogProps) {
  const { onClose } = props;
  switch (dialog.kind) {
    case 'edit':
      return <StoryboardEdit page={page} onClose={onClose} />;
    case 'history':
      return <PageHistory page={page} {...props} />;
    case 'feedback':
      return <PageFeedback page={page} onClose={onClose} />;
    case 'prompt':
      return <PagePrompt page={page} text={dialog.text} onClose={onClose} />;
    case 'preview':
      return <PagePreview page={page} entryId={dialog.entryId} {...props} />;
  }
}

/** The dialogs over the pages. A dialog whose page is gone shows nothing. */
export function PageDialogs(props: PageDialogsProps) {
  return props.opened.map((dialog, index) => {
    const page = props.pages.find(({ id }) => id === dialog.pageId);
    return page && <Dialog key={`${index}:${dialog.kind}`} {...props} dialog={dialog} page={page} />;
  });
}
