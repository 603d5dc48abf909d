/*
 * Answers questions about fonts and code pages from constant tables: numbers of well-known fonts,
 * face names, the fonts of design files, and character sets. Searches run from the top and stop at
 * the first match, so the order of the rows decides wherever a key occurs twice. Nothing here
 * changes state, and the one value from outside is the host's code page. A key without a row gives
 * a default, 0 or the Western code page, and no error. The font numbers must fit the ranges of
 * MsFonts, which gives out free ones from 611 and from 1290.
 */
#include "v8/text/font_names.h"

#include "platform/host/runtime/services.h"

namespace {

// One row that ties two small numbers together. lookUp goes from left to right; charsetToCodePage
// searches the same kind of row from right to left.
struct NumberPair {
  // Should occur once in a table, since lookUp would never reach a second row with the same value.
  std::uint16_t from;
  // May occur more than once. A search by this side takes the uppermost row.
  std::uint16_t to;
};

// clang-format off
// TrueType faces from 1024, then fonts of design files from 512, shape fonts from 527 and big fonts from 600.
constexpr MsKnownFont kKnownFonts[] = {
    {1024, L"Marlett"}, {1025, L"Arial"}, {1026, L"Courier New"}, {1027, L"Lucida Console"},
    {1028, L"Lucida Sans Unicode"}, {1029, L"Times New Roman"}, {1030, L"Wingdings"}, {1031, L"Symbol"},
    {1032, L"Verdana"}, {1033, L"Arial Black"}, {1034, L"Comic Sans MS"}, {1035, L"Impact"}, {1036, L"Georgia"},
    {1037, L"Franklin Gothic Medium"}, {1038, L"Palatino Linotype"}, {1039, L"Tahoma", L"", 874},
    {1040, L"Trebuchet MS"}, {1041, L"Webdings"}, {1042, L"Estrangelo Edessa"}, {1043, L"Gautami"},
    {1044, L"Latha"}, {1045, L"Mangal"}, {1046, L"MV Boli"}, {1047, L"Raavi"}, {1048, L"Shruti"},
    {1049, L"Tunga"}, {1050, L"Sylfaen"}, {1051, L"Microsoft Sans Serif", L"", 874},
    {1052, L"MS Mincho", L"ＭＳ 明朝", 932}, {1053, L"@MS Mincho", L"@ＭＳ 明朝", 932},
    {1054, L"MS PMincho", L"ＭＳ Ｐ明朝", 932}, {1055, L"@MS PMincho", L"@ＭＳ Ｐ明朝", 932},
    {1056, L"MS Gothic", L"ＭＳ ゴシック", 932}, {1057, L"@MS Gothic", L"@ＭＳ ゴシック", 932},
    {1058, L"MS PGothic", L"ＭＳ Ｐゴシック", 932}, {1059, L"@MS PGothic", L"@ＭＳ Ｐゴシック", 932},
    {1060, L"MS UI Gothic", L"MS UI Gothic", 932}, {1061, L"@MS UI Gothic", L"@MS UI Gothic", 932},
    {1062, L"Gulim", L"굴림", 949}, {1063, L"@Gulim", L"@굴림", 949}, {1064, L"GulimChe", L"굴림체", 949},
    {1065, L"@GulimChe", L"@굴림체", 949}, {1066, L"Dotum", L"돋움", 949}, {1067, L"@Dotum", L"@돋움", 949},
    {1069, L"@DotumChe", L"@돋움체", 949}, {1070, L"Batang", L"바탕", 949}, {1071, L"@Batang", L"@바탕", 949},
    {1072, L"BatangChe", L"바탕체", 949}, {1073, L"@BatangChe", L"@바탕체", 949}, {1074, L"Gungsuh", L"궁서", 949},
    {1075, L"@Gungsuh", L"@궁서", 949}, {1076, L"GungsuhChe", L"궁서체", 949}, {1077, L"@GungsuhChe", L"@궁서체", 949},
    {1078, L"SimSun", L"宋体", 936}, {1079, L"@SimSun", L"@宋体", 936}, {1080, L"NSimSun", L"新宋体", 936},
    {1081, L"@NSimSun", L"@新宋体", 936}, {1082, L"SimHei", L"黑体", 936}, {1083, L"@SimHei", L"@黑体", 936},
    {1084, L"MingLiU", L"細明體", 950}, {1085, L"@MingLiU", L"@細明體", 950}, {1086, L"PMingLiU", L"新細明體", 950},
    {1087, L"@PMingLiU", L"@新細明體", 950}, {1088, L"Agency FB"}, {1089, L"Algerian"}, {1090, L"Arial Narrow"},
    {1091, L"Arial Rounded MT Bold"}, {1092, L"Arial Unicode MS"}, {1093, L"@Arial Unicode MS"},
    {1094, L"Baskerville Old Face"}, {1095, L"Bauhaus 93"}, {1096, L"Bell MT"}, {1097, L"Berlin Sans FB"},
    {1098, L"Bernard MT Condensed"}, {1099, L"Blackadder ITC"}, {1100, L"Bodoni MT"},
    {1101, L"Bodoni MT Black"}, {1102, L"Bodoni MT Condensed"}, {1103, L"Bodoni MT Poster Compressed"},
    {1104, L"Book Antiqua"}, {1105, L"Bookman Old Style"}, {1106, L"Bradley Hand ITC"},
    {1107, L"Britannic Bold"}, {1108, L"Broadway"}, {1109, L"Brush Script MT"}, {1110, L"Californian FB"},
    {1111, L"Calisto MT"}, {1112, L"Castellar"}, {1113, L"Centaur"}, {1114, L"Century"},
    {1115, L"Century Gothic"}, {1116, L"Century Schoolbook"}, {1117, L"Chiller"}, {1118, L"Colonna MT"},
    {1119, L"Cooper Black"}, {1120, L"Copperplate Gothic Bold"}, {1121, L"Copperplate Gothic Light"},
    {1122, L"Curlz MT"}, {1123, L"Edwardian Script ITC"}, {1124, L"Elephant"}, {1125, L"Engravers MT"},
    {1126, L"Eras Bold ITC"}, {1127, L"Eras Demi ITC"}, {1128, L"Eras Light ITC"}, {1129, L"Eras Medium ITC"},
    {1130, L"Felix Titling"}, {1131, L"Footlight MT Light"}, {1132, L"Forte"}, {1133, L"Franklin Gothic Book"},
    {1134, L"Franklin Gothic Demi"}, {1135, L"Franklin Gothic Demi Cond"}, {1136, L"Franklin Gothic Heavy"},
    {1137, L"Franklin Gothic Medium Cond"}, {1138, L"Freestyle Script"}, {1139, L"French Script MT"},
    {1140, L"Garamond"}, {1141, L"Gigi"}, {1142, L"Gill Sans MT Ext Condensed Bold"}, {1143, L"Gill Sans MT"},
    {1144, L"Gill Sans MT Condensed"}, {1145, L"Gill Sans Ultra Bold"},
    {1146, L"Gill Sans Ultra Bold Condensed"}, {1147, L"Gloucester MT Extra Condensed"},
    {1148, L"Goudy Old Style"}, {1149, L"Goudy Stout"}, {1150, L"Haettenschweiler"},
    {1151, L"Harlow Solid Italic"}, {1152, L"Harrington"}, {1153, L"High Tower Text"},
    {1154, L"Imprint MT Shadow"}, {1155, L"Jokerman"}, {1156, L"Juice ITC"}, {1157, L"Kristen ITC"},
    {1158, L"Kunstler Script"}, {1159, L"Lucida Bright"}, {1160, L"Lucida Calligraphy"}, {1161, L"Lucida Fax"},
    {1162, L"Lucida Handwriting"}, {1163, L"Lucida Sans"}, {1164, L"Lucida Sans Typewriter"},
    {1165, L"MS Outlook"}, {1166, L"Magneto"}, {1167, L"Maiandra GD"}, {1168, L"Matura MT Script Capitals"},
    {1169, L"Mistral"}, {1170, L"Modern No. 20"}, {1171, L"Monotype Corsiva"}, {1172, L"Niagara Engraved"},
    {1173, L"Niagara Solid"}, {1174, L"OCR A Extended"}, {1175, L"Old English Text MT"}, {1176, L"Onyx"},
    {1177, L"Palace Script MT"}, {1178, L"Papyrus"}, {1179, L"Parchment"}, {1180, L"Perpetua"},
    {1181, L"Perpetua Titling MT"}, {1182, L"Playbill"}, {1183, L"Poor Richard"}, {1184, L"Pristina"},
    {1185, L"Rage Italic"}, {1186, L"Ravie"}, {1187, L"Rockwell"}, {1188, L"Rockwell Condensed"},
    {1189, L"Rockwell Extra Bold"}, {1190, L"Informal Roman"}, {1191, L"Script MT Bold"},
    {1192, L"Showcard Gothic"}, {1193, L"Snap ITC"}, {1194, L"Stencil"}, {1195, L"Tw Cen MT"},
    {1196, L"Tw Cen MT Condensed"}, {1197, L"Tempus Sans ITC"}, {1198, L"Viner Hand ITC"}, {1199, L"Vivaldi"},
    {1200, L"Vladimir Script"}, {1201, L"Wide Latin"}, {1202, L"Wingdings 2"}, {1203, L"Wingdings 3"},
    {1204, L"Berlin Sans FB Demi"}, {1205, L"Bookshelf Symbol 7"}, {1206, L"MS Reference Sans Serif"},
    {1207, L"MS Reference Specialty"}, {1208, L"Tw Cen MT Condensed Extra Bold"}, {1209, L"MT Extra"},
    {1210, L"ZWAdobeF"}, {1211, L"Kartika"}, {1212, L"Vrinda"}, {1213, L"Bank Gothic Light BT"},
    {1214, L"Bank Gothic Medium BT"}, {1215, L"CityBlueprint"}, {1216, L"Commercial Pi BT"}, {1217, L"Complex"},
    {1218, L"Commercial Script BT"}, {1220, L"Dutch 801 Roman BT"}, {1221, L"Dutch 801 Extra Bold BT"},
    {1222, L"EuroRoman"}, {1223, L"GDT"}, {1224, L"GothicI"}, {1225, L"ISOCP"}, {1226, L"ISOCP2"},
    {1227, L"ISOCP3"}, {1228, L"ISOCT"}, {1229, L"ISOCT2"}, {1230, L"ISOCT3"}, {1232, L"ItalicC"},
    {1233, L"Monospace 821 BT"}, {1234, L"Monotxt"}, {1235, L"Proxy 1"}, {1236, L"Proxy 2"},
    {1237, L"PanRoman"}, {1238, L"Romantic"}, {1239, L"RomanS"}, {1240, L"SansSerif"}, {1241, L"ScriptC"},
    {1242, L"ScriptS"}, {1243, L"Simplex"}, {1244, L"Stylus BT"}, {1245, L"SuperFrench"},
    {1246, L"Swiss 721 BT"}, {1247, L"Swiss 721 Bold Outline BT"}, {1248, L"Swiss 721 Condensed BT"},
    {1249, L"Swiss 721 Bold Condensed Outline BT"}, {1250, L"Swiss 721 Black Condensed BT"},
    {1251, L"Swiss 721 Light Condensed BT"}, {1252, L"Swiss 721 Extended BT"},
    {1253, L"Swiss 721 Black Extended BT"}, {1254, L"Swiss 721 Light Extended BT"},
    {1255, L"Swiss 721 Black BT"}, {1256, L"Swiss 721 Black Outline BT"}, {1257, L"Swiss 721 Light BT"},
    {1258, L"TechnicBold"}, {1259, L"TechnicLite"}, {1260, L"Technic"}, {1261, L"Txt"},
    {1262, L"Universal Math 1 BT"}, {1263, L"Vineta BT"}, {1264, L"GothicE"}, {1265, L"GothicG"},
    {1266, L"GreekC"}, {1267, L"GreekS"}, {1268, L"ItalicT"}, {1269, L"RomanC"}, {1270, L"RomanD"},
    {1271, L"RomanT"}, {1272, L"Syastro"}, {1273, L"Symap"}, {1274, L"Symath"}, {1275, L"Symeteo"},
    {1276, L"Symusic"}, {1277, L"Proxy 3"}, {1278, L"Proxy 4"}, {1279, L"Proxy 5"}, {1280, L"Proxy 6"},
    {1281, L"Proxy 7"}, {1282, L"Proxy 8"}, {1283, L"Proxy 9"}, {1285, L"ISOCTEUR"}, {1286, L"HostSymbols1"},
    {1287, L"HostSymbols2"}, {1288, L"HostSymbols3"}, {1289, L"HostSymbols4"}, {512, L"ANSI_SYMBOLS"},
    {513, L"ARCHITECTURAL"}, {514, L"BLOCK_OUTLINE"}, {516, L"CHAR_FAST_FONT"}, {517, L"ENGINEERING"},
    {518, L"FONT060"}, {519, L"font75"}, {520, L"INTL_ISO_ITALIC"}, {521, L"INTL_ISO_ITALIC_EQUAL"},
    {522, L"msdefault"}, {523, L"STANDARD"}, {524, L"SYMB_FAST"}, {526, L"WORKING"}, {527, L"hostshapes1.shx"},
    {528, L"hostshapes2"}, {529, L"hostshapes3"}, {530, L"bold"}, {531, L"Cdm"}, {532, L"CDM_NC"},
    {533, L"CHAR_FAST_FONT"}, {534, L"complex.shx"}, {535, L"dim"}, {536, L"exthalf2.shx"},
    {537, L"extslim2.shx"}, {538, L"g12f13"}, {539, L"g13f12d"}, {540, L"g13f12w"}, {541, L"gbeitc.shx"},
    {542, L"gbenor.shx"}, {543, L"gdt.shx"}, {544, L"GENISO"}, {545, L"geniso12"}, {546, L"GENLTSHP"},
    {547, L"GENPRESE"}, {548, L"gothice.shx"}, {549, L"gothicg.shx"}, {550, L"gothici.shx"},
    {551, L"greekc.shx"}, {552, L"greeks.shx"}, {553, L"hand1"}, {554, L"iges1001"}, {555, L"iges1002"},
    {556, L"iges1003"}, {557, L"ISO"}, {558, L"isocp.shx"}, {559, L"isocp2.shx"}, {560, L"isocp3.shx"},
    {561, L"isoct.shx"}, {562, L"isoct2.shx"}, {563, L"isoct3.shx"}, {564, L"italic.shx"}, {565, L"ITALIC8"},
    {566, L"italicc.shx"}, {567, L"italict.shx"}, {568, L"ltypeshp"}, {569, L"monotxt.shx"}, {570, L"MONOTXT8"},
    {571, L"msdefault"}, {572, L"romanc.shx"}, {573, L"romand.shx"}, {574, L"romans.shx"}, {575, L"romant.shx"},
    {576, L"scriptc.shx"}, {577, L"scripts.shx"}, {578, L"simplex.shx"}, {579, L"SIMPLEX8"}, {580, L"STANDARD"},
    {581, L"syastro.shx"}, {582, L"symap.shx"}, {583, L"symath.shx"}, {584, L"symeteo.shx"},
    {585, L"symusic.shx"}, {586, L"times"}, {587, L"timesout"}, {589, L"txt.shx"}, {600, L"@extfont2.shx"},
    {601, L"bigfont.shx"}, {602, L"chineset.shx"}, {603, L"extfont.shx"}, {604, L"extfont2.shx"},
    {605, L"gbcbig.shx"}, {606, L"whgdtxt.shx"}, {607, L"whgtxt.shx"}, {608, L"whtgtxt.shx"},
    {609, L"whtmtxt.shx"}, {610, L"tradchbig.shx"},
};

// Pairs the full name, under which a font is numbered, with the face name that a drawing uses. The
// twelve Swiss names must be spelled as in kKnownFonts, because a name that is no shape file is
// compared there exactly: the face Swis721 BT becomes Swiss 721 BT, which then finds 1246. The
// last row is the only bold one. Its face name is also the name of a plain font, so the flag has
// to decide whether the row applies.
constexpr MsFaceName kFaceNames[] = {
    {L"Swiss 721 Black BT", L"Swis721 Blk BT"}, {L"Swiss 721 Black Condensed BT", L"Swis721 BlkCn BT"},
    {L"Swiss 721 Black Extended BT", L"Swis721 BlkEx BT"},
    {L"Swiss 721 Black Outline BT", L"Swis721 BlkOul BT"},
    {L"Swiss 721 Bold Condensed Outline BT", L"Swis721 BdCnOul BT"},
    {L"Swiss 721 Bold Outline BT", L"Swis721 BdOul BT"}, {L"Swiss 721 BT", L"Swis721 BT"},
    {L"Swiss 721 Condensed BT", L"Swis721 Cn BT"}, {L"Swiss 721 Extended BT", L"Swis721 Ex BT"},
    {L"Swiss 721 Light BT", L"Swis721 Lt BT"}, {L"Swiss 721 Light Condensed BT", L"Swis721 LtCn BT"},
    {L"Swiss 721 Light Extended BT", L"Swis721 LtEx BT"}, {L"SansSerif Bold", L"SansSerif", true},
};

// These numbers are a range of their own, all below 256, and differ from those in kKnownFonts even
// where the names agree: STANDARD is 0 here and 523 there, ENGINEERING is 3 here and 517 there. A
// number from one table must therefore not be looked up in the other. STANDARD shares its 0 with
// the answer for an unknown name, so getDgnFontNumberByName cannot tell the two apart.
constexpr MsKnownFont kDgnFonts[] = {
    {100, L"ANSI_SYMBOLS"}, {5, L"ANSI_SYMBOLS_UPCASE"}, {41, L"ARCHITECTURAL"}, {42, L"BLOCK_OUTLINE"},
    {127, L"CHAR_FAST_FONT"}, {7, L"COMPRESSED"}, {3, L"ENGINEERING"}, {2, L"FANCY"},
    {101, L"FEATURE_CONTROL_SYMBOLS"}, {60, L"FONT060"}, {140, L"font75"}, {144, L"font85"}, {148, L"font95"},
    {235, L"font_iso"}, {130, L"gen_eng"}, {26, L"GREEK"}, {15, L"IGES1001"}, {16, L"IGES1002"},
    {17, L"IGES1003"}, {32, L"INTL_ENGINEERING"}, {105, L"INTL_ISO"}, {106, L"INTL_ISO_EQUAL"},
    {107, L"INTL_ISO_ITALIC"}, {108, L"INTL_ISO_ITALIC_EQUAL"}, {33, L"INTL_WORKING"}, {30, L"ISO_FONTLEFT"},
    {31, L"ISO_FONTRIGHT"}, {23, L"ITALICS"}, {43, L"LOW_RES_FILLED"}, {0, L"STANDARD"}, {102, L"SYMB_FAST"},
    {50, L"UPPERCASE"}, {1, L"WORKING"},
};

// Windows code pages and their character sets, read in both directions. Three sets occur twice:
// 178 with 1256 and 28596, 161 with 1253 and 28597, 177 with 1255 and 28598. The 125x rows must
// stay above the 2859x rows, or charsetToCodePage would change its answer for these sets; 161
// gives 1253 because that row comes first. From code page to set the order does not matter, as no
// code page is repeated.
constexpr NumberPair kCharsetOfCodePage[] = {
    {1252, 0}, {874, 222}, {932, 128}, {936, 134}, {949, 129}, {950, 136}, {1251, 204}, {1253, 161},
    {1254, 162}, {1255, 177}, {1256, 178}, {1257, 186}, {1258, 163}, {28596, 178}, {28597, 161}, {28598, 177},
};

// The left side is the host's own numbering, not a Windows code page. Several host numbers lead to
// one page, for example 24 and 41 to 950 or 2 and 30 to 1252. That does no harm because the table
// is only read from left to right. The numbering has gaps; a host number such as 10 has no row and
// ends as 0 in hostSystemCodePage.
constexpr NumberPair kCodePageOfHostNumber[] = {
    {2, 1252}, {3, 28592}, {4, 28593}, {5, 28594}, {6, 28595}, {7, 28596}, {8, 28597}, {9, 28598}, {13, 852},
    {24, 950}, {25, 949}, {27, 866}, {28, 1250}, {29, 1251}, {30, 1252}, {31, 936}, {32, 1253}, {33, 1254},
    {34, 1255}, {35, 1256}, {36, 1257}, {37, 874}, {38, 932}, {39, 936}, {40, 949}, {41, 950}, {43, 1200},
    {44, 1258},
};
// clang-format on

std::uint16_t lookUp(std::span<const NumberPair> table, int number, std::uint16_t otherwise) {
  // The number is an int while the rows hold 16 bits. Both are compared as int, so a negative or
  // too large number matches no row instead of being cut down to one that does.
  const auto row = std::ranges::find(table, number, &NumberPair::from);
  return row == table.end() ? otherwise : row->to;
}

}  // namespace

// Row order matters to findKnownFont, which takes the first hit: as no shape file, msdefault gives
// 522 and not 571, and CHAR_FAST_FONT gives 516 and not 533. New rows must stay below 611 for
// shape fonts and below 1290 for TrueType faces, because MsFonts starts there when it looks for
// free numbers. The span refers to a constant array, so it stays valid for the whole run.
std::span<const MsKnownFont> knownFontTable() { return kKnownFonts; }
// Searched by full name in one direction and by face name in the other, from the top each time.
std::span<const MsFaceName> faceNameTable() { return kFaceNames; }

std::span<const MsKnownFont> dgnFontNameTable() { return kDgnFonts; }

// A caller that must know whether the name was found has to search dgnFontNameTable itself,
// because 0 is also a valid number. greek gives 26.
std::uint32_t getDgnFontNumberByName(const KyString& name) {
  // The span is a temporary, but its iterators point into the constant array and outlive it. For
  // the same reason the end of a second span can be compared with this result below.
  const auto row =
      std::ranges::find_if(dgnFontNameTable(), [&](const MsKnownFont& font) { return name.equalsNoCase(font.name); });
  return row == dgnFontNameTable().end() ? 0 : row->number;
}

// 932 gives 128. A code page without a row gives 0, just as 1252 does, and so does the 0 that
// hostSystemCodePage returns when it knows no page.
std::uint16_t codePageToCharset(std::uint16_t codePage) { return lookUp(kCharsetOfCodePage, codePage, 0); }

std::uint16_t charsetToCodePage(std::uint16_t charset) {
  constexpr std::uint16_t kHangul = 129, kJohab = 130;
  // 130 has no row of its own. It is treated as 129, so both give 949.
  const std::uint16_t wanted = charset == kJohab ? kHangul : charset;
  // Searches by the right side, where the first of several rows counts: 178 gives 1256, not 28596.
  const auto row = std::ranges::find(kCharsetOfCodePage, wanted, &NumberPair::to);
  // A set without a row falls back to 1252, which is also the regular answer for 0.
  return row == std::end(kCharsetOfCodePage) ? kWesternCodePage : row->from;
}

std::uint16_t hostSystemCodePage() {
  const KyDbHostApplicationServices* host = kydbHostApplicationServices();
  // Without host services there is nothing to ask, and the result is the same 0 as for a host
  // number that has no row. 38 gives 932.
  return host ? lookUp(kCodePageOfHostNumber, host->systemCodePage(), 0) : 0;
}

KyString withShapeExtension(const KyString& fontFile) {
  // Trimmed first, or a blank behind the extension would hide it and a second one would be added.
  const KyString name = fontFile.trimmed();
  const KyString ending = name.right(4);  // other dots belong to the name
  // Only these three endings count, in any letter case. romans becomes romans.shx, and plan.v2
  // becomes plan.v2.shx, while ARIAL.TTF stays.
  const bool hasExtension =
      ending.equalsNoCase(L".shx") || ending.equalsNoCase(L".ttf") || ending.equalsNoCase(L".ttc");
  // An empty name must stay empty. Otherwise a text without a big font would ask for .shx, and
  // resolveFontName, which turns down only empty names, would create a font of that name.
  return name.isEmpty() || hasExtension ? name : name + L".shx";
}
