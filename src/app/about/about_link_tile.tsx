/*
 * Turns one link into a tile whose icon, title and subtitle follow from the link's kind. A tap
 * only passes the address to the callback, so opening it and reporting a failure are left to the
 * owner of the tile.
 */
import {
  AtSignIcon,
  CameraIcon,
  ChatIcon,
  CodeIcon,
  GavelIcon,
  type Icon,
  LinkIcon,
  MailIcon,
  PrivacyIcon,
  pick,
  SendIcon,
  VideoLibraryIcon,
  WebsiteIcon,
} from "../../ui_kit/index.ts";
import type { AboutLink } from "./about_config.ts";
import { AboutTile } from "./about_tile.tsx";
import type { AboutLinkKind } from "./outside_services.ts";
import { DiscordLogo, FacebookLogo, TiktokLogo } from "./service_logos.ts";

interface AboutLinkTileProps {
  readonly link: AboutLink;
  readonly isTv: boolean;
  readonly autofocus?: boolean;
  readonly onOpen: (address: string) => void;
}

export function AboutLinkTile({ link, isTv, autofocus, onOpen }: AboutLinkTileProps) {
  return (
    <AboutTile
      icon={icons[link.kind]}
      title={titleOf(link)}
      subtitle={link.kind === "email" ? link.text : hostAndPath(link.address)}
      isOutside
      isTv={isTv}
      autofocus={autofocus}
      onTap={() => onOpen(link.address)}
    />
  );
}

/**
 * The type demands an entry for each kind, so a new kind doesn't compile until it has an icon
 * here. Standing below the component does no harm, as the table is read only when a tile renders.
 */
const icons: Readonly<Record<AboutLinkKind, Icon>> = {
  website: WebsiteIcon,
  email: MailIcon,
  privacy: PrivacyIcon,
  terms: GavelIcon,
  telegram: SendIcon,
  youtube: VideoLibraryIcon,
  x: AtSignIcon,
  facebook: FacebookLogo,
  instagram: CameraIcon,
  tiktok: TiktokLogo,
  whatsapp: ChatIcon,
  discord: DiscordLogo,
  github: CodeIcon,
  other: LinkIcon,
};

function titleOf({ kind, address, text }: AboutLink): string {
  switch (kind) {
    case "website":
      return pick("Sitio web", "Website");
    case "email":
      return pick("Correo", "Email");
    case "privacy":
      return pick("Política de privacidad", "Privacy policy");
    case "terms":
      return pick("Términos de uso", "Terms of use");
    // Reached by the kinds that are told from a link's host, such as "youtube" or "other". They
    // show the label from the configuration, or the host name if there is none.
    default:
      return text ?? new URL(address).hostname;
  }
}

function hostAndPath(address: string): string {
  const { hostname, pathname } = new URL(address);
  return pathname === "/" ? hostname : hostname + pathname;
}
