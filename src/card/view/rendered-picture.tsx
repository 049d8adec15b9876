import { useAppScope } from '../../app-scope.ts';
import { RemoteImage } from '../../ui/pictures/images.tsx';
import { useToldFailure } from '../../ui/pictures/told-failure.tsx';
import type { RenderImage } from '../service/creator-card-api.ts';

interface RenderedPictureProps {
  readonly image: RenderImage;
  readonly label: string;
  readonly testId?: string;
}

/**
 * A picture that the service draws: as wide as its parent and as high as it needs, square when its size is
 * unknown. It stays empty when the link leads to a foreign site.
 */
export function RenderedPicture({ image: { url, width, height }, label, testId }: RenderedPictureProps) {
  const { hosts } = useAppScope().api;
  const address = hosts.parseTrustedUrl(url);
  const failure = useToldFailure();
  return (
    <div style={{ aspectRatio: width < 1 || height < 1 ? 1 : width / height }} data-testid={testId}>
      {address && (
        <RemoteImage
          url={address}
          width="100%"
          height="100%"
          fit="contain"
          label={label}
          priority
          {...failure}
        />
      )}
    </div>
  );
}
