const rootUnset = '存储路径未设置';
const diskAway = '存储路径所在的磁盘没有连接';

export const noRootMessage = `${rootUnset}。请在设置中配置存储根目录。`;

export const diskAwayMessage = (root: string) =>
  `${diskAway}：${root}\n\n请连接后重试。如果磁盘已经连接，请在设置中重新应用存储路径。`;

/** Whether a text says that nothing can be stored now. It tells the user what to do, too. */
export const isRootProblem = (text: string) => text.includes(rootUnset) || text.includes(diskAway);
