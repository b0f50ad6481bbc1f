import { sendWindowEvent } from '@/common/windowEvents';
import { Button } from '@/kit/controls/Button';
import { toast } from '@/kit/dialogs/toast';
import styles from './markdown.module.css';

interface PromptCardProps {
  title: string;
  body: string;
  /** Whether the prompt is still being written and can't be used yet. */
  isWriting?: boolean;
}

/** Shows a prompt in an answer, with buttons to use it. */
export function PromptCard({ title, body, isWriting = false }: PromptCardProps) {
  function fill() {
    sendWindowEvent('orvex_reuse_generation', { prompt: body });
    toast.info('提示词已填入中控台');
  }
  return (
    <section className={styles.prompt}>
      <header>
        <span>{title ? `PROMPT · ${title}` : 'PROMPT'}</span>
        <Button
          variant="ghost"
          size="sm"
          title="填入中控台的提示词输入框"
          disabled={isWriting}
          onClick={fill}
        >
          填入中控台
        </Button>
        <Button
          variant="ghost"
          size="sm"
          title="以当前参数直接创建生成节点"
          disabled={isWriting}
          onClick={() => sendWindowEvent('orvex_chat_generate_node', { prompt: body })}
        >
          生成节点
        </Button>
      </header>
      <p className={styles.plain}>{body}</p>
    </section>
  );
}
