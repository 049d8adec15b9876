/** Whole kilobytes, and megabytes with one decimal: 512 B, 1024 KB, 24.0 MB. */
export function formatPackageSize(bytes: number): string {
  if (bytes >= 1024 * 1024) return `${(bytes / 1024 / 1024).toFixed(1)} MB`;
  return bytes < 1024 ? `${bytes} B` : `${Math.round(bytes / 1024)} KB`;
}
