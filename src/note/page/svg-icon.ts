// The frame draws the icons, for notes and for everything that looks like one.
export { svgIcon } from "../../frame/page/svg-icon";
