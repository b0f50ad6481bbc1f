import { FolderOpen } from 'lucide-react';
import { Button } from '@/kit/controls/Button';
import { Banner } from '@/kit/status/Banner';
import { platformHost } from '@/platform/platformHost';
import styles from './update.module.css';

interface AdviceProps {
  attempts: number;
  logPath?: string;
  canManualDownload: boolean;
}

export function UpdateFailureAdvice({ attempts, logPath, canManualDownload }: AdviceProps) {
  const isWindows = platformHost.shell.platform === 'win32';
  const retry = attempts > 0 ? '点「再试一次」' : '重新更新';
  return (
    <Banner variant="err" className={styles.advice}>
      <b>{attempts > 1 ? `已尝试 ${attempts} 次，新版本仍没有装上。` : '上次更新没有装上。'}</b>
      {isWindows && '常见原因是Tavrel的进程没退干净，或被安全软件拦截。'}
      {isWindows ? (
        <ol>
          <li>{`重启电脑，打开 Tavrel 后${retry}。系统弹出授权框时点「是」，安装约 30 秒，期间不要手动打开 Tavrel。`}</li>
          <li>装有 360、火绒、腾讯电脑管家等安全软件的，先暂时退出再试。</li>
          {canManualDownload && (
            <li>
              {
                '仍然不行：点「腾讯云下载」下载安装包，退出Tavrel后双击安装。安装中如果提示「Tavrel 无法关闭」，按'
              }
              <b> Ctrl + Shift + Esc </b>
              {
                '打开任务管理器，在「详细信息」页结束所有「Tavrel.exe」后点「重试」；结束不掉就重启电脑后再运行安装包。'
              }
            </li>
          )}
        </ol>
      ) : (
        <ol>
          <li>完全退出Tavrel后重新打开，{retry}。</li>
          {canManualDownload && <li>仍然不行：点「腾讯云下载」下载安装包手动安装。</li>}
        </ol>
      )}
      {logPath && (
        <p className={styles.line}>
          需要帮助时，把日志文件夹里的 update.log 和 renderer.log 发给客服。
          <Button
            variant="ghost"
            size="sm"
            iconLeft={<FolderOpen size={14} />}
            onClick={() => platformHost.media.showItemInFolder(logPath)}
          >
            打开日志文件夹
          </Button>
        </p>
      )}
    </Banner>
  );
}
