import { BookmarkPlus } from 'lucide-react';
import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import type { MktAddSummary } from '../plaza/detail/slots';
import { AddToLibraryDialog } from './AddToLibraryDialog';

export function AddToLibraryButton(work: { templateId: string; summary: MktAddSummary }) {
  const [isOpen, setOpen] = useState(false);
  return (
    <>
      <Button variant="secondary" iconLeft={<BookmarkPlus />} onClick={() => setOpen(true)}>
        加入资产库
      </Button>
      {isOpen && <AddToLibraryDialog {...work} onClose={() => setOpen(false)} />}
    </>
  );
}
