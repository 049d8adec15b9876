/** Keeps what `start` gives running until the person stops it; a failed start says why, without a trace. */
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
    // With Ctrl+C it comes twice, from the terminal and from npm: the second one would end the host at once.
    process.on(signal, async () => {
      if (isClosing) return;
      isClosing = true;
      await host.close();
      process.exit(0);
    });
  }
}
