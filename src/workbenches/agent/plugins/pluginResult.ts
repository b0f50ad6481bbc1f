import type { PluginOpResult } from '@/common/agent/records';

export interface ShownPluginResult extends PluginOpResult {
  message: string;
  /** What the user can do next. */
  action?: 'restart' | 'remove';
}

/** How an operation went, in words. */
export function describePluginOpResult(
  { kind, name = '', detail }: PluginOpResult,
  { cancelledByUser = false } = {},
): ShownPluginResult {
  switch (kind) {
    case 'ok':
      return { kind, message: '安装完成。重启TavrelAgent 后生效。', action: 'restart' };
    case 'not-a-plugin':
      return {
        kind,
        name,
        action: 'remove',
        message: `${name} 装上了，但它没有声明 qel.bundle，不是一个TavrelAgent 插件，不会生效。`,
      };
    case 'pnpm-missing':
      return {
        kind,
        message: '找不到 pnpm，无法安装插件。这是运行时自带的组件，请重新安装TavrelAgent 运行时。',
      };
    case 'failed':
      return { kind, message: cancelledByUser ? '已取消' : '安装失败', ...(detail && { detail }) };
  }
}
