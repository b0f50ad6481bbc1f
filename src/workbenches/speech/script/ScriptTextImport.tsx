import { useEffect, useState } from 'react';
import { decodeText } from '@/common/decodeText';
import { Button } from '@/kit/controls/Button';
import { FileButton } from '@/kit/controls/FileButton';
import { countScriptChars } from './plainScript';
import styles from './script.module.css';

const largestFile = 10 * 1024 * 1024;
const messageMs = 3000;

interface ScriptTextImportProps {
  text: string;
  maxLen: number;
  isGenerating: boolean;
  /** Replaces the whole script. */
  applyText(text: string): void;
  hideClear?: boolean;
}

/** The text of a file that can be a script. Fails with words for the user; nothing is ever cut. */
async function readScriptFile(file: File, maxLen: number): Promise<string> {
  if (!file.name.endsWith('.txt') && file.type !== 'text/plain')
    throw new Error('请上传 .txt 格式的文本文件');
  if (file.size > largestFile) throw new Error('文件大小不能超过 10MB');
  const bytes = await file.arrayBuffer().catch(() => {
    throw new Error('读取文件失败，请重试');
  });
  // Line ends as the editor has them.
  const text = decodeText(new Uint8Array(bytes)).replace(/\r\n?/g, '\n');
  const count = countScriptChars(text);
  if (count > maxLen) throw new Error(`文件内容过长（${count}/${maxLen} 字符）`);
  return text;
}

/** Loads a script from a file, or clears it. */
export function ScriptTextImport({
  text,
  maxLen,
  isGenerating,
  applyText,
  hideClear = false,
}: ScriptTextImportProps) {
  const [refusal, setRefusal] = useState<{ message: string }>();
  useEffect(() => {
    if (!refusal) return;
    const timer = setTimeout(() => setRefusal(undefined), messageMs);
    return () => clearTimeout(timer);
  }, [refusal]);

  async function take(file: File) {
    try {
      applyText(await readScriptFile(file, maxLen));
      setRefusal(undefined);
    } catch (error) {
      setRefusal({ message: (error as Error).message });
    }
  }

  return (
    <span className={styles.import}>
      <FileButton
        variant="ghost"
        size="sm"
        accept=".txt,text/plain"
        disabled={isGenerating}
        onChoose={file => void take(file)}
      >
        上传.txt
      </FileButton>
      {!hideClear && (
        <Button variant="ghost" size="sm" disabled={isGenerating || !text} onClick={() => applyText('')}>
          清空
        </Button>
      )}
      {refusal && (
        <span role="alert" className={styles.refusal}>
          {refusal.message}
        </span>
      )}
    </span>
  );
}
