import { Download, Upload } from 'lucide-react';
import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { FileButton } from '@/kit/controls/FileButton';
import { backUpLibrary, restoreLibrary } from './backup';

export function BackupButtons() {
  const [isRestoring, setRestoring] = useState(false);
  function restore(file: File) {
    setRestoring(true);
    void restoreLibrary(file).finally(() => setRestoring(false));
  }
  return (
    <>
      <Button
        size="sm"
        variant="secondary"
        title="导出资产库备份"
        iconLeft={<Download size={14} />}
        onClick={backUpLibrary}
      >
        导出
      </Button>
      <FileButton
        size="sm"
        accept=".json"
        title="从备份导入"
        loading={isRestoring}
        iconLeft={<Upload size={14} />}
        onChoose={restore}
      >
        导入
      </FileButton>
    </>
  );
}
