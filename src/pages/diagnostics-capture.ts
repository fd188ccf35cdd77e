// Stands before the other scripts of a page. A script of its own, since the build may order the parts of
// one script anew.
import "../system/page/diagnostics-capture";
