/**
 * Keeps what `start` gives running until the person stops it. A failed start prints its reason, without a
 * stack trace.
 */
export async function runUntilStopped(start) {
  let host;
  try {
    host = await start();
  } catch (error) {
    console.error(error.message);
    process.exit(1);
  }
  let isClosing = false;
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) {
    // Ctrl+C sends the signal twice, from the terminal and from npm. The second one must not end the host
    // before it has closed.
    process.on(signal, async () => {
      if (isClosing) return;
      isClosing = true;
      await host.close();
      process.exit(0);
    });
  }
}
