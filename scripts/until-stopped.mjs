/** Keeps what `start` gives running until the person stops it; a failed start says why, without a trace. */
export async function runUntilStopped(start) {
  let host;
  try {
    host = await start();
  } catch (error) {
    console.error(error.message);
    process.exit(1);
  }
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) {
    process.once(signal, async () => {
      await host.close();
      process.exit(0);
    });
  }
}
