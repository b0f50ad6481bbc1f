import { X } from 'lucide-react';
import { useState } from 'react';
import { Button } from '@/kit/controls/Button';
import { IconButton } from '@/kit/controls/IconButton';
import { TextField } from '@/kit/controls/TextField';
import { Spinner } from '@/kit/status/Loading';
import styles from './plugins.module.css';
import { usePluginOperations } from './usePluginOperations';

interface QelPluginManagerPanelProps {
  onClose(): void;
  onRestart(): void;
  onReset(): void;
}

/** The agent's plugins: what is installed, and installing more by their package's name. */
export function QelPluginManagerPanel({ onClose, onRestart, onReset }: QelPluginManagerPanelProps) {
  const [input, setInput] = useState('');
  const { plugins, isBusy, lines, result, refusal, install, uninstall, cancel } = usePluginOperations();
  return (
    <section className={styles.panel} aria-label="插件管理">
      <header className="cx-row">
        <h3>插件</h3>
        <IconButton label="关闭插件管理" onClick={onClose}>
          <X />
        </IconButton>
      </header>
      <form
        className="cx-row"
        onSubmit={event => {
          event.preventDefault();
          if (!isBusy && install(input)) setInput('');
        }}
      >
        <div>
          <TextField
            aria-label="插件的 npm 包名"
            placeholder="npm 包名，例如 @scope/name"
            value={input}
            onChange={setInput}
            error={refusal}
          />
        </div>
        {isBusy ? (
          <Button key="cancel" variant="secondary" onClick={cancel}>
            取消
          </Button>
        ) : (
          <Button type="submit" disabled={!input.trim()}>
            安装
          </Button>
        )}
      </form>
      {result && (
        <div className={styles.result} role="status">
          <p data-kind={result.kind}>{result.message}</p>
          {result.action === 'restart' && (
            <Button
              size="sm"
              onClick={() => {
                onClose();
                onRestart();
              }}
            >
              立即重启
            </Button>
          )}
          {result.action === 'remove' && (
            <Button size="sm" disabled={isBusy} onClick={() => uninstall(result.name ?? '')}>
              移除
            </Button>
          )}
          {result.detail && <pre>{result.detail}</pre>}
        </div>
      )}
      {isBusy && (
        <div className={styles.progress} aria-live="polite">
          <Spinner />
          <pre>{lines.slice(-6).join('\n') || '正在处理…'}</pre>
        </div>
      )}
      <ul className="cx-stack">
        {plugins?.map(([name, version]) => (
          <li className="cx-row" key={name}>
            <span>{name}</span>
            <small>{version}</small>
            <Button variant="ghost" size="sm" disabled={isBusy} onClick={() => uninstall(name)}>
              移除
            </Button>
          </li>
        ))}
      </ul>
      {plugins?.length === 0 && <p className={styles.none}>还没有安装插件</p>}
      <footer className="cx-row">
        <span>插件无法使用，也无法移除？</span>
        <Button variant="ghost" size="sm" disabled={isBusy} onClick={onReset}>
          重置TavrelAgent 数据…
        </Button>
      </footer>
    </section>
  );
}
