const mostBytes = 2 * 1024 * 1024 * 1024;

/** For a process that reads media of strangers with native code: it ends before it takes the machine's memory. */
export function endWhenTooLarge(): void {
  setInterval(() => {
    if (process.memoryUsage.rss() > mostBytes) process.exit(1);
  }, 2000).unref();
}
